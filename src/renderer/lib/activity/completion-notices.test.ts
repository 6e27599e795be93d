/*
 * Follows a finished job from its announcement to the words of its toast, against a fake desktop
 * that answers each look at the sync with the next state in a list. Fake time lets the rechecks
 * run without waiting. The last tests cover the memory of announced jobs and the toasts that
 * follow a stopped or repeated sync.
 */
import { offlineQueue } from '@bridge/namespaces/offline/queue'
import { type JobSyncOutcome, offlineSync } from '@bridge/namespaces/offline/sync'
import { getBreadcrumbs, initSentryRenderer } from '@renderer/lib/errors/reporting'
import { requestStopCloudSync, retryCloudSync } from '@renderer/lib/sync/requests'
import { STAGING_READ_FAILED } from '@shared/failure-texts'
import { asStagingId } from '@shared/ids'
import { refusal } from '@shared/results'
import { MINUTE, SECOND } from '@shared/time/durations'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { watchToasts } from '@test/pages/toasts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { announceLocalTranscribeCompletion, claimCompletionAnnouncement } from './completion-notices'

type State = Extract<JobSyncOutcome, { known: true }>['state']

initSentryRenderer()

/** Announces a job whose sync is in these states, one for each look. */
function announce(
  states: State[],
  errorText: string | null = null,
  { cloudSyncOptedOut = false, isTrashed = false } = {},
) {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  fakeDesktop.handle(offlineSync.getJobOutcome, () => {
    // Once the list is used up, every further look reads pending, so a case lists only the answers
    // it cares about.
    const state = states.shift() ?? 'pending'
    return { known: true, state, errorText, retryCount: 0, cloudSyncOptedOut: false, isTrashed }
  })
  const toasts = watchToasts()
  // A fresh id for each call keeps the module's memory of announced jobs from refusing a later
  // test. The spaces around the name must be gone from the toast.
  const job = { jobId: crypto.randomUUID(), displayName: ' Talk ', cloudSyncOptedOut }
  expect([announceLocalTranscribeCompletion(job), announceLocalTranscribeCompletion(job)]).toEqual([true, false])
  return toasts
}

const PENDING = 'success: Talk is transcribed. Saved here. It syncs with the cloud when you are online.'
const NOT_SYNCED = 'warning: Talk is transcribed, but not synced. It is safe on this computer.'

// In the second case the toast comes from pending, the look after six seconds finds synced and
// ends the series, and failed is never read.
test.each<[State[], string | null, string]>([
  [['synced'], null, 'success: Talk is transcribed. Saved here and in the cloud.'],
  [['pending', 'synced', 'failed'], null, PENDING],
  [
    ['failed'],
    'NETWORK_UNREACHABLE: fetch failed',
    `${NOT_SYNCED} The cloud could not be reached. Quorvel tries again by itself.`,
  ],
  [['failed'], 'RETRY_BUDGET_EXHAUSTED after 5 attempts: HTTP_503', `${NOT_SYNCED} The cloud answered with error 503.`],
  [['failed'], `${STAGING_READ_FAILED}: EIO`, `${NOT_SYNCED} One of its files is missing.`],
  [['failed'], ' ', `${NOT_SYNCED} The sync did not finish.`],
])('a sync that is %j with %j gets one toast', async (states, errorText, words) => {
  const toasts = announce(states, errorText)
  // Two minutes outlast the rechecks, which end 6 + 15 + 30 = 51 seconds after the first toast.
  await vi.advanceTimersByTimeAsync(2 * MINUTE)
  expect(toasts()).toEqual([words])
})

test('a sync that fails after the good news is corrected within seven seconds', async () => {
  const toasts = announce(['pending', 'failed'], 'ODD_CODE')
  await vi.advanceTimersByTimeAsync(7 * SECOND)
  expect(toasts()).toEqual([PENDING, `${NOT_SYNCED} The sync did not finish.`])
  // An unrecognised error gets general words in the toast, while the breadcrumb keeps the raw
  // text.
  expect(getBreadcrumbs().at(-1)?.data).toMatchObject({ failureCode: 'UNKNOWN', rawErrorText: 'ODD_CODE' })
})

test('nobody asks about the sync of a recording that stays here', async () => {
  // The desktop would answer failed, so the success toast shows that the opt-out alone decided.
  const toasts = announce(['failed'], null, { cloudSyncOptedOut: true })
  await vi.advanceTimersByTimeAsync(MINUTE)
  expect(toasts()).toEqual(['success: Talk is transcribed. Kept on this device only.'])
})

test('a recording that was deleted while its summary was written is not announced', async () => {
  const toasts = announce(['pending', 'failed'], null, { isTrashed: true })
  await vi.advanceTimersByTimeAsync(MINUTE)
  expect(toasts()).toEqual([])
})

test('the latest job is remembered however many came before', () => {
  for (let job = 1; job <= 500; job++) claimCompletionAnnouncement(`job-${job}`)
  // With a cap of 200, job-301 to job-500 are still held. So job-500 is refused and job-1 passes
  // again, while an empty id passes each time.
  expect(['job-500', '', '', 'job-1'].map(claimCompletionAnnouncement)).toEqual([false, true, true, true])
})

test('stopping and repeating a sync tell only what its row cannot', async () => {
  const toasts = watchToasts()
  // No handler is set yet, which must end in false and an error toast, not in a throw.
  expect(await requestStopCloudSync(asStagingId('s'))).toBe(false)
  fakeDesktop.handle(offlineQueue.stopCloudSync, () => refusal('ALREADY_SENDING', 'Too late'))
  expect(await requestStopCloudSync(asStagingId('s'))).toBe(false)
  // Three refusals lead to two toasts: FLUSH_TIMED_OUT is passed over in silence.
  for (const code of ['FLUSH_TIMED_OUT', 'ALREADY_SYNCED', 'SYNC_FAILED'] as const) {
    fakeDesktop.handle(offlineQueue.syncToCloudNow, () => refusal(code, 'No room'))
    await retryCloudSync(asStagingId('s'), null)
  }
  expect(toasts()).toEqual([
    expect.stringMatching(/^error: Sync to cloud is not available/),
    expect.stringMatching(/^info: This recording is already on its way/),
    expect.stringMatching(/^info: Already in the cloud/),
    'error: The recording was not synced. No room',
  ])
})
