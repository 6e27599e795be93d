/** What toasts say. */
export const noticeWords = {
  toastsLabel: 'Notifications',

  updateAfterMeetingTitle: 'Version {version} is ready',
  updateAfterMeetingBody: 'Your meeting has ended. A restart takes a moment.',
  updateAfterMeetingRestart: 'Restart',
  updateAfterMeetingLater: 'Later',

  reloadBlockedTitle: 'Your recording goes on',
  reloadBlockedBody: 'The window reloads only when nothing is being recorded.',

  reminderStartsAt: 'Starts at {time}',
  reminderRecord: 'Record',

  voiceForgotten: 'The voice of {name} is forgotten',
  voiceNotSure: 'No voice was forgotten',
  voiceNotSureBody: 'It was not clear whose voice was meant.',

  txCloudUnavailable: 'Sync to cloud is not available',
  txCloudUnavailableBody: 'The recording stays on this computer. Restart Quorvel and try again.',
  txCloudAlreadySynced: 'Already in the cloud',
  txCloudAlreadySyncedBody: 'There is nothing left to send.',
  txCloudFailed: 'The recording was not synced',
  txCloudStopTooLate: 'This recording is already on its way to the cloud',
  txCloudStopFailed: 'The sync was not stopped',

  localToastDefaultName: 'Your recording',
  localToastTitle: '{name} is transcribed',
  localToastTitleNotSynced: '{name} is transcribed, but not synced',
  localToastTitleOverrideNotSynced: '{title}, but not synced',
  localToastKeptLocal: 'Kept on this device only.',
  localToastSynced: 'Saved here and in the cloud.',
  localToastPending: 'Saved on this computer. It will sync when online.',
  localToastFailed: 'It is safe on this computer. {reason}',
  localToastFailedRetry: 'It is safe on this computer. {reason} Quorvel tries again by itself.',
  localToastWhyNetwork: 'The cloud could not be reached.',
  localToastWhySignIn: 'Sign in again to sync it.',
  localToastWhyTooLarge: 'It is too large for the cloud.',
  localToastWhyFileGone: 'One of its files is missing.',
  localToastWhyHttp: 'The cloud answered with error {status}.',
  localToastWhyIncomplete: 'The sync did not finish.',
  localToastNotTranscribed: '{name} was not transcribed',

  postProcessingQueueBulkUnavailable: 'Changing several recordings at once is not available.',
  postProcessingQueueNotSignedIn: 'Sign in to change recordings.',
  postProcessingQueueBulkFailed: 'The changes were not queued',
} as const
