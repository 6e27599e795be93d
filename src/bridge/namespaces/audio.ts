import type { Platform } from '@shared/launch-values'
import { withGivenFile } from '../given-file'
import { adapted, push, removeListeners, request } from '../operations'
import { wavFiles, wavWriter } from './wav-backups'

export interface ExtractedAudio {
  outputPath: string
  sizeBytes: number
  /** 0 when the file does not say. */
  durationSec: number
}

export type ExtractErrorCode = 'no_audio_stream' | 'extraction_failed' | 'cancelled'

type ExtractReply =
  ({ ok: true; fileName?: string } & ExtractedAudio) | { ok: false; error: { code: ExtractErrorCode; message: string } }

export const filePaths = {
  getPathForFile: adapted(
    request<(fileName: string) => string>('audio:get-path-for-file'),
    (call, page) => (file: object) => call(page.nameFile(file)),
  ),
}

/** Work on a file whose path `getPathForFile` returned to this page. */
export const pickedAudio = {
  /** Without a `file`, `readExtractedAudio` has its bytes. */
  extract: adapted(
    request<(inputPath: string, jobId: string) => ExtractReply>('audio:extract'),
    (call, page) => async (inputPath: string, jobId: string) => {
      const reply = await call(inputPath, jobId)
      return reply.ok ? withGivenFile(page, reply) : reply
    },
  ),
  /** All of it, or the bytes from `start` up to, not including, `end`. */
  readExtractedAudio: request<(outputPath: string, start?: number, end?: number) => Uint8Array>('audio:read-extracted'),
  cleanupExtract: request<(outputPath: string) => void>('audio:cleanup-extract'),
  cancelExtract: request<(jobId: string) => void>('audio:cancel-extract'),
  /** The SHA-256 in hexadecimal. */
  hashFile: request<(path: string) => string>('audio:hash-file'),
}

export interface SystemAudioLoopbackState {
  attempted: boolean
  ok: boolean
  error: string
  platform: Platform
  /** The computer's sound can't be recorded at all. Without it, a failure only makes that less reliable. */
  systemAudioAtRisk: boolean
  at: number
}

export const systemLoopback = {
  getLoopbackInitState: request<() => SystemAudioLoopbackState>('audio:get-loopback-init-state'),
  /** On Linux, where the browser calls both just "Default". Null elsewhere. */
  getDefaultDeviceNames: request<() => { input: string | null; output: string | null }>(
    'audio:get-default-device-names',
  ),
  /** On Linux, adds an input with the computer's sound until it is released or the page is gone. Rejects where it can't. */
  acquireLoopbackDevice: request<() => { leaseId: string; label: string }>('audio:acquire-loopback-device'),
  releaseLoopbackDevice: request<(leaseId: string) => void>('audio:release-loopback-device'),
  /** For a browser that lists no device. On Linux it never finds a sound server again that was restarted. */
  reconnectSoundServer: request<() => boolean>('audio:reconnect-sound-server'),
}

export const displayMedia = {
  restoreDisplayMediaHandler: request<() => void>('audio:restore-display-media-handler'),
}

const onExtractProgress = push.additive<[progress: { jobId: string; percent: number }]>('audio:extract-progress')

export const audio = {
  ...wavWriter,
  ...wavFiles,
  ...pickedAudio,
  onExtractProgress,
  removeExtractProgressListener: removeListeners(onExtractProgress),
  ...filePaths,
  ...systemLoopback,
  ...displayMedia,
}
