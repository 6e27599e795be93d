/*
 * Runs the activity centre in a browser page against a fake desktop, and checks what its list
 * shows as work starts, fails, is cancelled or ends. Job events pushed through `fakeDesktop`,
 * uploads put straight into their store and saves marked as running all end up in the same list.
 * The tests wait for the visible result of a step before they go on, because the list follows its
 * sources with a delay.
 */
import { offlineHub, type QueueJobUpdateEvent } from '@bridge/namespaces/offline/hub'
import { followTranscriptions } from '@renderer/lib/local-mode/transcriptions'
import { markSaveFinished, markSaveRunning } from '@renderer/lib/recording/save-heartbeat'
import { pushCurrentUserToMain } from '@renderer/lib/session/current-user'
import { resetUserStores } from '@renderer/lib/session/user-keys'
import type { UploadQueueItem } from '@renderer/lib/upload/queue-item'
import { useUploadStore } from '@renderer/lib/upload/store'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { render } from '@test/pages/render'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { ActivityCenter } from './ActivityCenter'
import { iconFor } from './icon-for'

// Each drawing of a row asks for its icon once.
vi.mock('./icon-for', { spy: true })

/**
 * The user must be the 'mara' that `pushJobUpdate` writes into its events. What
 * `followTranscriptions()` returns and the reset of the stores run when the test ends, so that no
 * job is left for the next one.
 */
async function openCentre() {
  await pushCurrentUserToMain('mara')
  onTestFinished(followTranscriptions())
  onTestFinished(resetUserStores)
  render(<ActivityCenter />)
  await page.getByRole('button', { name: 'Activity' }).click()
}

/**
 * `event` is spread last and can override the shared fields. The job's id is also its display
 * name, so a row's title tells which job it belongs to.
 */
function pushJobUpdate(jobId: string, event: Partial<QueueJobUpdateEvent>) {
  const names = { jobId, userId: 'mara', sourcePanel: 'upload', displayName: jobId }
  fakeDesktop.push(offlineHub.onJobUpdate, { ...names, ...event } as QueueJobUpdateEvent)
}

const beat = (percent: number) => pushJobUpdate('running', { type: 'progress', stage: 'transcribing', percent })

test('a beat of a running transcription redraws only its own row', async () => {
  await openCentre()
  for (const position of [1, 2, 3]) pushJobUpdate(`waiting ${position}`, { type: 'enqueued', position })
  // Position 3 reads as '3 ahead'. Once the last of the three is seen, the waiting rows are drawn
  // and the count can start.
  await expect.element(page.getByText('Queued · 3 ahead')).toBeVisible()

  // The first drawings asked for icons too. Cleared here, the calls that remain are those the
  // beats caused.
  vi.mocked(iconFor).mockClear()
  for (const percent of [10, 20, 30]) {
    beat(percent)
    await expect.element(page.getByRole('progressbar')).toHaveAttribute('aria-valuenow', `${percent}`)
  }
  // A set, because the running row may be drawn more than once for a beat. One waiting title among
  // the calls would fail the test.
  expect(new Set(vi.mocked(iconFor).mock.calls.map(([{ title }]) => title))).toEqual(new Set(['running']))
})

test('a cancel outlasts late beats, and is taken back when it is refused', async () => {
  await openCentre()
  // Replaced by the promise's own resolver, so the test decides when the cancel is answered and
  // can push a beat before that.
  let answer = (_reply: { ok: boolean }) => {}
  const reply = new Promise<{ ok: boolean }>((resolve) => {
    answer = resolve
  })
  fakeDesktop.handle(offlineHub.cancelQueuedJob, () => reply)
  beat(10)
  await page.getByRole('button', { name: 'Cancel' }).click()
  beat(20)
  await expect.element(page.getByText('Cancelling...')).toBeVisible()
  await expect.element(page.getByRole('dialog')).toHaveFocus()

  answer({ ok: false })
  // 20 and not 10: the beat that came during the cancel was kept, though it was not shown.
  await expect.element(page.getByText('Transcribing 20%')).toBeVisible()
})

test('an upload whose failure was hidden shows when it fails again', async () => {
  // The id stays 'u' through every status, so it is the same upload that fails again and not a new
  // one.
  const setUpload = (status: UploadQueueItem['status']) => {
    const upload = { id: 'u', sessionId: 's', friendlyName: 'Demo', kind: 'screen', status, phase: 'video' } as const
    useUploadStore.setState({ queue: [{ ...upload, error: 'refused' } as UploadQueueItem] })
  }
  setUpload('failed')
  await openCentre()
  await page.getByRole('button', { name: 'Dismiss' }).click()
  await expect.element(page.getByText('Nothing is running.')).toBeVisible()
  setUpload('pending')
  // The row has to be seen as pending first. Without this wait the two failures could pass for one
  // that is still hidden.
  await expect.element(page.getByRole('listitem')).toHaveTextContent(/^Demo/)
  setUpload('failed')
  await expect.element(page.getByRole('button', { name: 'Dismiss' })).toBeVisible()
})

test('a meeting save shows while it runs and can be hidden once it has ended', async () => {
  await openCentre()
  markSaveRunning('s', [], 'Weekly review')
  // The clock is running, so any count of seconds below ten will do.
  await expect.element(page.getByRole('listitem')).toHaveTextContent(/^Weekly reviewSaving · 0:0\d$/)
  markSaveFinished('s')
  await page.getByRole('button', { name: 'Dismiss' }).click()
  await expect.element(page.getByText('Nothing is running.')).toBeVisible()
})
