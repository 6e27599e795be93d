import { defineWords } from '@renderer/lib/i18n/define'
import { libraryWords } from '@renderer/lib/library/words'

export const activityWords = defineWords('desktop', {
  ...libraryWords.messages,

  activitySummary: 'Activity',
  activitySummaryRunning: '{count, plural, other {# running}}',
  activitySummaryFailed: '{count, plural, one {# needs attention} other {# need attention}}',
  activitySummaryQueued: '{count, plural, other {# waiting}}',

  activityCancel: 'Cancel',
  activityRetry: 'Retry',
  activityRetryAll: 'Retry all',
  activityDismiss: 'Dismiss',
  activityPause: 'Pause',
  activityResume: 'Resume',
  activityStop: 'Stop',
  activityRestart: 'Restart',
  activityActionFailed: 'That did not work',

  activityPaused: 'Paused',
  activityQueued: 'Queued',
  activityQueuedAhead: 'Queued · {count} ahead',
  activityCancelling: 'Cancelling...',
  activityWaitingForConnection: 'Waiting for connection',
  activityOf: '{done} of {total}',

  activityRecording: '{kind, select, meeting {Meeting} screen {Screen recording} other {Live recording}}',

  activityUploadsNeedAttention: '{count, plural, one {# upload needs attention} other {# uploads need attention}}',
  activityUploadsSafe: 'Nothing was deleted from this computer.',
  activityUploadCancelled: 'You cancelled this upload.',

  activitySaving: 'Saving',
  activitySaved: 'Saved',
  activitySaveFailed: 'The save did not finish.',

  activityLocalTranscription: 'Local transcription',
  activityStageConverting: 'Reading the file',
  activityStageLoadingModels: 'Getting ready',
  activityStageTranscribing: 'Transcribing',
  activityStageDetectingSpeakers: 'Finding speakers',
  activityStageAligning: 'Timing the words',
  activityStageFinalizing: 'Finishing',
  activityStageEnhancing: 'Enhancing...',
  activityEnrichStarting: 'Enhancing... {elapsed}',
  activityEnrichThinking: 'Thinking... {count, plural, one {# token} other {# tokens}}',
  activityEnrichWriting: 'Writing... {count, plural, one {# token} other {# tokens}}',
  activityEnrichRunaway: 'This takes far longer than it should. You can cancel it.',

  activityPostProcessing: 'Changes to a transcript',
  activityApplying: 'Applying... {percent}%',
  activityApplyingEta: 'Applying... {percent}% ({eta} left)',
  activityApplied: 'Changes applied',
  activityApplyFailed: 'The changes were not applied.',
  activityEtaUnderSecond: 'under 1s',
  activityEtaSeconds: '{seconds}s',
  activityEtaMinutes: '{minutes}m',
  activityEtaMinutesSeconds: '{minutes}m {seconds}s',

  activitySyncing: 'Syncing {count, number}',
  activitySyncPending: '{count, plural, one {# recording is not synced yet} other {# recordings are not synced yet}}',
  activitySyncWaitingBody:
    '{count, plural, one {# recording goes up when you are online} other {# recordings go up when you are online}}',
  activitySyncFailed: 'Sync failed ({count})',
  activitySyncSafe: '{count, plural, one {It is safe on this computer.} other {They are safe on this computer.}}',

  activityTransferPhase:
    '{phase, select, media {Uploading} finishing {Finishing} compressing {Preparing the video} summary {Waiting for the summary} waiting {Waiting to sync} other {Starting the sync}}',
  activityTransferVideo: 'Uploading video',
  activityTransferDone: 'Synced to the cloud',
  activityTransferFailed:
    '{failure, select, media {The text is in the cloud, the sound is not.} video {The recording is in the cloud, its video is not yet.} compress {The video could not be made smaller.} prep {The video could not be made smaller yet. Syncing tries again.} cancelled {You cancelled the upload of the video.} other {Not synced. It is safe on this computer.}}',
  activityUploadOriginal: 'Upload original',

  activityBulkSync: 'Sync to cloud',
  activityBulkFailed: '{count, plural, other {# not synced}}',
  activityBulkCancelled: '{count, plural, one {# stays on this computer} other {# stay on this computer}}',

  activityCloudCheckNext: 'Will be checked in the cloud',
  activityCloudCheck: 'Checking in the cloud',
  activityCloudCheckDone: 'Checked in the cloud',
  cloudImproveReasonOffline: 'The check needs a connection and your sign-in.',
  cloudImproveReasonNoAudio: 'This recording has no sound to check.',
  cloudImproveReasonBusy: 'Other work on this recording has to end first.',
  cloudImproveReasonPrivate: 'This recording stays on this computer.',
  cloudImproveReasonUpload: 'The sound did not reach the cloud.',
  cloudImproveReasonCloud: 'The cloud could not check this recording.',
  cloudImproveReasonTimedOut: 'The check took too long.',
  cloudImproveReasonOther: 'The check did not finish.',

  activityModelDownloadFailed: 'The download did not finish.',

  activityUpdateDownloading: 'Getting an update',
  activityUpdateReady: 'v{version} ready',
  activityUpdateReadyBody: 'Restart when it suits you',
  activityUpdateFailed: 'Update failed',

  activityRecovery: '{count, plural, one {# recording to recover} other {# recordings to recover}}',
  activityRecoveryBody: 'Cut short, and kept on this computer',

  activityAgeJustNow: 'just now',
  activityAgeMinutes: '{minutes}m ago',
  activityAgeHours: '{hours}h ago',
  activityAgeYesterday: 'yesterday',
  activityAgeDays: '{days, plural, one {# day ago} other {# days ago}}',

  backupStorageFullTitle: 'No room for a backup of this recording',
  backupStorageFullBody: 'Keep Quorvel open until it is saved, then free some disk space.',
  reloadBlockedTitle: 'Your recording goes on',
  reloadBlockedBody: 'The window reloads only when nothing is being recorded.',

  reminderStartsAt: 'Starts at {time}',
  reminderRecord: 'Record',

  voiceForgotten: 'The voice of {name} is forgotten',
  voiceForgottenLater: 'Your account can’t be reached. It deletes the voice as soon as it answers.',
  voiceNotSure: 'No voice was forgotten',
  voiceNotSureBody: 'It was not clear whose voice was meant.',
  voiceNotAskedBody: 'Somebody asked for it, but your account could not be reached. People has “Forget voice”.',

  localToastDefaultName: 'Your recording',
  localToastTitle: '{name} is transcribed',
  localToastTitleNotSynced: '{name} is transcribed, but not synced',
  localToastOpen: 'Open',
  localToastShow: 'Show',
  localToastKeptLocal: 'Kept on this device only.',
  localToastSynced: 'Saved here and in the cloud.',
  localToastPending: 'Saved here. It syncs with the cloud when you are online.',
  localToastFailed: 'It is safe on this computer. {reason}',
  localToastFailedRetry: 'It is safe on this computer. {reason} Quorvel tries again by itself.',
  localToastNotTranscribed: '{name} was not transcribed',
})
