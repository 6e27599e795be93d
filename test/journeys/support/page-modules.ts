/** Page code that journeys call directly. Only the controlled build has this entry; it shares its modules with the page. */

export { listAudioInputs } from '@renderer/lib/audio/devices/inputs'
export { openCaptureGraph } from '@renderer/lib/audio/graph/open'
export { defaultOutputDeviceName } from '@renderer/lib/audio/system/default-output'
export { getBreadcrumbs } from '@renderer/lib/errors/reporting'
export { recordingManager } from '@renderer/lib/live/cloud/recording-manager'
export { offlineRecordingManager } from '@renderer/lib/live/device/manager'
export { stopLocalLive } from '@renderer/lib/live/device/stop-local-live'
export { loadPendingUploads } from '@renderer/lib/recovery/backups/changes'
export { getBackupAudioBySessionId } from '@renderer/lib/recovery/backups/find'
export { saveLocalBackup } from '@renderer/lib/recovery/backups/save'
export { isCurrentSession } from '@renderer/lib/recovery/current-sessions'
