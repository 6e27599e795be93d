/*
 * Holds the texts of the status components in one set, which they hand to useT or getT and then
 * read by key. Some texts are plain, others take values in braces, and a few choose their wording
 * by a number or a kind. The three taken from localWorkWords are shared with that set, so a change
 * there shows here as well. The names in braces are an agreement with the callers: renaming one
 * here means renaming it where the text is used.
 */
import { defineWords } from '@renderer/lib/i18n/define'
import { localWorkWords } from '@renderer/lib/local-mode/words'

/**
 * In a plural, `#` is replaced by the number and `=0` matches zero exactly: onlineStatusOffline
 * gives "Offline" for 0 and "Offline, 3 to sync" for 3. A select falls back to `other`, so
 * recordingPill says just "Recording" for the kind 'live'. The tests of the pills compare several
 * of these texts word for word and have to change along with them.
 */
export const statusWords = defineWords('desktop', {
  localModeReady: 'Local Mode ready',
  localModeGpu: 'GPU',
  localModeCpu: 'CPU',
  localModeDownloading: 'Getting Local Mode',
  localModeSetUp: 'Set up Local Mode',
  localModeWorking: 'Local Mode working',
  localModeWorkingLabel: 'Local Mode working, {count, plural, one {# job} other {# jobs}}',
  localWorkList: 'Local Mode jobs',
  localWorkTask: localWorkWords.messages.localWorkTask,
  localWorkJobName: localWorkWords.messages.localWorkJobName,
  localWorkRunning: 'Running',
  localWorkWaiting: 'Waiting',
  localWorkWaitingForMeeting: localWorkWords.messages.localWorkWaitingForMeeting,
  localWorkAlmostDone: 'Almost done',
  localWorkMinutesLeft: 'About {minutes} min left',
  localWorkOpenRecording: 'Open {name}',
  localWorkCancel: 'Cancel',
  localWorkCancelJob: 'Cancel {name}',

  statusPercent: '{percent}%',
  statusOthers: '+{count}',
  statusDismiss: 'Dismiss',

  postProcessingPillQueued: 'Queued',
  postProcessingPillRunning: 'Applying... {percent}%',
  postProcessingPillDone: 'Done - View',
  postProcessingPillFailed: 'Failed - Retry',
  postProcessingPillCancel: 'Cancel post-processing',

  recordingPill: '{kind, select, meeting {Recording a meeting} screen {Recording the screen} other {Recording}}',
  recoveryPill: '{count} to recover',
  recoveryPillTitle:
    '{count, plural, one {# recording was} other {# recordings were}} cut short and kept on this computer',
  recordingPillPaused: 'Recording paused',

  updatePillDownloading: 'Getting an update',
  updatePillReady: 'Update ready',
  updatePillRestart: 'Restart',
  updatePillFailed: 'Update failed',
  updatePillRetry: 'Retry',

  syncIndicatorOffline: '{count, plural, one {Offline, # upload waits} other {Offline, # uploads wait}}',
  syncIndicatorFailed: '{count, plural, one {# upload failed} other {# uploads failed}}',
  syncIndicatorSyncing: 'Syncing',
  syncIndicatorSynced: 'All synced',
  syncIndicatorJustNow: 'just now',
  syncIndicatorMinutesAgo: '{minutes}m ago',
  syncIndicatorHoursAgo: '{hours}h ago',

  queueStripUnnamed: 'Local transcription',
  queueStripQueued: 'Queued',
  queueStripQueuedAhead: 'Queued · {count} ahead',

  onlineStatusOnline: '{count, plural, =0 {Online} other {Online, # to sync}}',
  onlineStatusOffline: '{count, plural, =0 {Offline} other {Offline, # to sync}}',

  announcementsLabel: 'Announcements',
  announcementMore: 'Show more',
  announcementLess: 'Show less',
  announcementDismiss: 'Dismiss {title}',
  announcementClose: 'Got it',

  dropTitle: 'Drop to transcribe',
  dropBody: 'Sound and video files',
  dropUnusable: '{count, plural, one {{name} cannot be transcribed} other {# files cannot be transcribed}}',
  dropUnusableBody: 'Only sound and video files can, such as MP3, WAV, M4A or MP4.',
})
