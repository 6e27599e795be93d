/*
 * Holds the sentences that sync notices, failure explanations and transfer sizes are made of. The
 * code that shows them fetches `t` with `getT(syncWords)` and names a sentence by its key.
 */
import { defineWords } from '@renderer/lib/i18n/define'

/**
 * The names in braces must match what callers pass to `t`: `size` and `unit` for a byte count,
 * `status` for an HTTP error. The `localToastWhy` keys are also named in the failure patterns,
 * whose type is taken from this object, so renaming one here means renaming it there.
 */
export const syncWords = defineWords('desktop', {
  activityBytes: '{size} {unit, select, GB {GB} MB {MB} other {KB}}',

  txCloudUnavailable: 'Sync to cloud is not available',
  txCloudUnavailableBody: 'The recording stays on this computer. Restart Quorvel and try again.',
  txCloudSynced: 'The recording is in the cloud',
  txCloudSyncedBody: 'You can open it on your other devices. It still plays from this computer.',
  activityCloudSyncMediaRetry: 'Its text has arrived. The sound is sent again by itself.',
  txCloudStillRunning: 'The sync goes on in the background',
  txCloudStillRunningBody: 'You can go on working. The activity list shows how far it is.',
  txCloudAlreadySynced: 'Already in the cloud',
  txCloudAlreadySyncedBody: 'There is nothing left to send.',
  txCloudFailed: 'The recording was not synced',
  txCloudStopTooLate: 'This recording is already on its way to the cloud',
  txCloudStopFailed: 'The sync was not stopped',

  localToastWhyNetwork: 'The cloud could not be reached.',
  localToastWhySignIn: 'Sign in again to sync it.',
  localToastWhyTooLarge: 'It is too large for the cloud.',
  localToastWhyFileGone: 'One of its files is missing.',
  localToastWhyHttp: 'The cloud answered with error {status}.',
  localToastWhyIncomplete: 'The sync did not finish.',
})
