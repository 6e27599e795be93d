import { engine } from '@bridge/namespaces/engine'
import { offlineHardware } from '@bridge/namespaces/offline/hardware'
import { offlineHub } from '@bridge/namespaces/offline/hub'
import { type LocalWorkJob, offlineLocalWork } from '@bridge/namespaces/offline/local-work'
import { offlineModels } from '@bridge/namespaces/offline/models'
import { offlineTranscribe } from '@bridge/namespaces/offline/transcribe'
import type { HardwareProfile } from '@shared/models/hardware'
import type { OfflineModelStateRow } from '@shared/models/model-state'
import { seedAnnouncements } from '@test/fixtures/cloud/seeds/announcements'
import { expect, test } from 'vitest'
import { launchSignedIn } from '../support/launch-app'
import { expectAt, failOnPageErrors } from '../support/page-steps'

test('announcements show until they are read, and Local Mode tells how ready it is and cancels exactly one job', async () => {
  const { app, page, cloud } = await launchSignedIn({ controlled: true })
  failOnPageErrors(page)
  seedAnnouncements(cloud, [
    { title: 'A short break', category: 'maintenance', content: 'On **Sunday**.\n\nRecording goes on working.' },
    { title: 'New terms', display_mode: 'modal' },
  ])
  await page.reload()
  await page.getByRole('dialog', { name: 'New terms' }).getByRole('button', { name: 'Got it' }).click()

  const banner = page.getByRole('region', { name: 'Announcements' })
  await banner.getByRole('button', { name: 'Show more' }).click()
  await banner.getByText('Recording goes on working.').waitFor()
  await banner.getByRole('button', { name: 'Dismiss A short break' }).click()
  await banner.waitFor({ state: 'detached' })
  await expect.poll(() => cloud.requestsTo('/announcements/').filter(({ method }) => method === 'POST')).toHaveLength(2)

  // What the three jobs below have in common. Job `a` sets `state` and `percent` after the spread,
  // so its own values win.
  const job = { state: 'waiting', startedAt: null, estimateMs: null, percent: null, cancellable: true } as const
  let jobs: LocalWorkJob[] = []
  const modelId = 'whisper-small'
  let modelState: OfflineModelStateRow['state'] = 'not_downloaded'
  const cancelled: string[] = []
  // Both queues cancel through here, and the queue's name in the entry tells which channel the
  // page called. Taking the job out of `jobs` makes the next snapshot one shorter.
  function cancel(queue: string, id: string) {
    cancelled.push(`${queue} ${id}`)
    jobs = jobs.filter((each) => each.id !== id)
    return true
  }
  // The engine counts as installed throughout, so the changes of status before the jobs come from
  // the model alone.
  await app.control.standIn(engine.status, () => ({
    installed: true,
    binaryOnDisk: true,
    binaryPath: '',
    pinnedVersion: '',
    updateAvailable: false,
  }))
  await app.control.standIn(offlineHardware.detect, () => ({ hasAccelerator: true }) as HardwareProfile)
  await app.control.standIn(offlineModels.listStates, () => [
    { model_id: modelId, state: modelState } as OfflineModelStateRow,
  ])
  await app.control.standIn(offlineLocalWork.snapshot, () => ({ jobs, waitingForMeeting: false }))
  await app.control.standIn(offlineTranscribe.llmCancel, (id) => cancel('model', String(id)))
  await app.control.standIn(offlineHub.cancelQueuedJob, (id) => ({ ok: cancel('transcription', id) }))

  const status = page.locator('[data-local-mode-status]')
  // `allTextContents` gives an empty list when nothing matches, so the same check can also expect
  // that the status is hidden.
  const statusText = () => expect.poll(() => status.allTextContents())
  await page.locator('[data-user-menu]').click()
  const showLocalMode = page.getByRole('menuitemcheckbox', { name: 'Show Local Mode' })
  await statusText().toEqual(['Set up Local Mode'])
  // The menu stays open after a click on this item, so the second click needs no reopening. Escape
  // closes it at the end.
  await showLocalMode.click()
  await statusText().toEqual([])
  await showLocalMode.click()
  await statusText().toEqual(['Set up Local Mode'])
  await page.keyboard.press('Escape')

  modelState = 'downloading'
  // The page shows the event's own percentage, rounded: 41.6 becomes 42, whereas 4 of 9 bytes
  // would give 44. Label and number are separate texts, hence no space between them.
  await app.control.push(offlineModels.onProgress, { modelId, downloadedBytes: 4, totalBytes: 9, percent: 41.6 })
  await statusText().toEqual(['Getting Local Mode42%'])
  // Set before the push, so that a page which asks for the states on hearing the event already
  // gets `ready`.
  modelState = 'ready'
  await app.control.push(offlineModels.onComplete, { modelId, filePath: '', sha256: '' })
  await statusText().toEqual(['Local Mode readyGPU'])

  // One running job and two waiting ones, of two kinds: cancelling an `ai` job must reach the
  // model queue, and a `transcribe` job the transcription queue. Job `b` has no subject, so its
  // button says just "Cancel Answer".
  jobs = [
    {
      ...job,
      id: 'a',
      kind: 'ai',
      task: 'summary',
      subject: 'Stand-up',
      recordingId: 'local:s1',
      state: 'running',
      percent: 40,
    },
    { ...job, id: 'b', kind: 'ai', task: 'question', subject: null, recordingId: null },
    { ...job, id: 'c', kind: 'transcribe', task: 'transcribe', subject: 'Talk', recordingId: 't1' },
  ]
  await app.control.push(offlineLocalWork.onChanged)
  await page.getByRole('button', { name: 'Local Mode working, 3 jobs' }).click()
  const list = page.getByRole('dialog', { name: 'Local Mode jobs' })
  expect(await list.getByRole('progressbar').getAttribute('aria-valuenow')).toBe('40')
  await list.getByRole('button', { name: 'Cancel Transcript: Talk' }).click()
  await list.getByRole('button', { name: 'Cancel Answer' }).click()
  await expect.poll(() => list.getByRole('listitem').count()).toBe(1)
  // In the order of the clicks, each job once and in its own queue. The running job `a` is
  // untouched.
  expect(cancelled).toEqual(['transcription c', 'model b'])
  await expectAt(page, '/')

  // The recording id `local:s1` turns into the path `/transcript/local/s1`.
  await list.getByRole('button', { name: 'Open Stand-up' }).click()
  await expectAt(page, '/transcript/local/s1')
})
