import type {
  FloatingRecorderCommand,
  FloatingRecorderMode,
  FloatingRecorderSnapshot,
} from '@shared/recordings/floating-recorder'
import type * as z from 'zod'
import { oneWay, push, request } from '../operations'
import type * as schemas from '../schemas/flow-overlays'

export type OverlayConfig = z.infer<typeof schemas.config>

/** What the bar says about a call that was noticed. */
export interface MeetingBarResolution {
  eventTitle: string | null
  collection: { name: string; color: string } | null
  recordLabel?: string
}

export const flowOverlays = {
  configure: request<(config: OverlayConfig) => void>('flow-overlays:configure'),
  /** To the main window, which answers with `meetingBarResolved`. */
  onResolveMeetingBar: push.disposer<[question: { requestId: number; platform: string }]>(
    'flow-overlays:resolve-meeting-bar',
  ),
  meetingBarResolved: request<(requestId: number, resolution: MeetingBarResolution | null) => void>(
    'flow-overlays:meeting-bar-resolved',
  ),
  publish: request<(snapshot: FloatingRecorderSnapshot | null) => void>('flow-overlays:publish'),
  /** To the page whose snapshot is shown. */
  onRecorderCommand: push.disposer<[command: FloatingRecorderCommand]>('flow-overlays:recorder-command'),

  // The floating window's own
  onRecorderMode: push.disposer<[mode: FloatingRecorderMode]>('flow-overlays:recorder-mode'),
  getSnapshot: request<() => FloatingRecorderSnapshot | null>('flow-overlays:get-snapshot'),
  onSnapshot: push.disposer<[snapshot: FloatingRecorderSnapshot | null]>('flow-overlays:snapshot'),
  /** False when no page took it. */
  sendCommand: request<(command: FloatingRecorderCommand) => boolean>('flow-overlays:send-command'),
  /** Of the expanded card, in pixels. */
  setHeight: oneWay<(height: number) => void>('flow-overlays:set-height'),
  dismiss: oneWay<() => void>('flow-overlays:dismiss'),
}
