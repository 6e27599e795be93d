import type * as z from 'zod'
import { local, request } from '../operations'
import type * as schemas from '../schemas/capture'

export type InstallChannel = 'mas' | 'dmg' | 'ms_store' | 'nsis' | 'appimage' | 'deb' | 'dev'

export interface VersionFacts {
  app: string
  shell: string
  chromium: string
  node: string
  installChannel: InstallChannel
}

export interface ProfileInfo {
  devProfile: boolean
  userDataPath: string
  sessionDataPath: string
  redirectedFrom?: string
}

export type GpuInUse = 'gpu' | 'software' | 'unknown'

export interface HardwareAccelerationInfo {
  /** The saved choice, which applies from the next launch. */
  enabled: boolean
  enabledThisSession: boolean
  gpuInUse: GpuInUse
  /** For logs only. */
  gpuCompositing: string | null
}

export interface GpuCaptureHealth {
  healthy: boolean
  reason: 'unavailable' | 'no-window' | 'gl-none' | 'video-encode-disabled' | 'healthy'
  /** The browser's status of the feature; empty when it names none. */
  videoEncode: string
  glStatus?: string
  /** For logs only. */
  glRenderer?: string
  sampledWithWindow: boolean
  /** A developer's switch: the page takes its fallback for a black encoder at once. */
  debugForceEncoderBlack?: true
}

export type MediaKind = z.infer<typeof schemas.mediaKind>
export type MediaAccessStatus = 'not-determined' | 'granted' | 'denied' | 'restricted' | 'unknown'

export const mediaAccess = {
  checkMediaAccess: request<(kind: MediaKind) => MediaAccessStatus>('system:checkMediaAccess'),
  /** On macOS asks for the microphone, and returns the answer. True elsewhere. */
  requestMediaAccess: request<() => boolean>('system:requestMediaAccess'),
  /** False where the system has no such pane. */
  openPrivacySettings: request<(pane: MediaKind) => boolean>('system:openPrivacySettings'),
}

export const systemFacts = {
  platform: local((page) => page.launchValues.platform),
  getProfileInfo: request<() => ProfileInfo>('system:get-profile-info'),
  getVersion: request<() => VersionFacts>('system:version'),
  getGpuCaptureHealth: request<() => GpuCaptureHealth>('system:gpu-capture-health'),
  setHardwareAcceleration: request<(enabled: boolean) => HardwareAccelerationInfo>('system:set-hardware-acceleration'),
  getHardwareAcceleration: request<() => HardwareAccelerationInfo>('system:get-hardware-acceleration'),
}

export const system = { ...systemFacts, ...mediaAccess }
