/** Page code that journeys call directly. Only the controlled build has this entry; it shares its modules with the page. */

export { listAudioInputs } from '@renderer/lib/audio/devices/inputs'
export { openCaptureGraph } from '@renderer/lib/audio/graph/open'
export { defaultOutputDeviceName } from '@renderer/lib/audio/system/default-output'
export { getBreadcrumbs } from '@renderer/lib/errors/reporting'
export { offlineRecordingManager } from '@renderer/lib/live/device/manager'
export { stopLocalLive } from '@renderer/lib/live/device/stop-local-live'
export { isCurrentSession } from '@renderer/lib/recovery/current-sessions'
