import type * as z from 'zod'
import { planned, push, request } from '../operations'
import type * as schemas from '../schemas/flow-overlays'

export type OverlayConfig = z.infer<typeof schemas.config>

export const flowOverlays = {
  configure: request<(config: OverlayConfig) => void>('flow-overlays:configure'),
  onResolveMeetingBar: push.disposer('flow-overlays:resolve-meeting-bar'),
  meetingBarResolved: planned.request('flow-overlays:meeting-bar-resolved'),
  publish: planned.request('flow-overlays:publish'),
  onRecorderCommand: push.disposer('flow-overlays:recorder-command'),
  onRecorderMode: push.disposer('flow-overlays:recorder-mode'),
  getSnapshot: planned.request('flow-overlays:get-snapshot'),
  onSnapshot: push.disposer('flow-overlays:snapshot'),
  sendCommand: planned.request('flow-overlays:send-command'),
  setHeight: planned.oneWay('flow-overlays:set-height'),
  dismiss: planned.oneWay('flow-overlays:dismiss'),
}
