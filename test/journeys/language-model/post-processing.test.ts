/*
 * Takes a translation job through a kill of the application: it is queued, interrupted once it
 * reports 'running', found as failed after the next start, and retried to its end. The page starts
 * and observes the job, and the requests recorded by the cloud show whether words of the recording
 * left the computer.
 */
import { dirname } from 'node:path'
import type { PostProcessingStatusEvent } from '@bridge/namespaces/post-processing'
import { asStagingId } from '@shared/ids'
import { testModels } from '@test/fixtures/engines'
import { addLocalRecording, meetingSegments } from '@test/fixtures/local-recording'
import { waitUntil } from '@test/fixtures/wait-until'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { launchApp } from '../support/launch-app'
import { launchReady } from '../support/transcription-steps'

const ID = asStagingId('interview')

/** Resolves with the first event of that status. */
function statusIs(page: Page, status: string): Promise<PostProcessingStatusEvent> {
  return page.evaluate(
    (wanted) =>
      new Promise<PostProcessingStatusEvent>((resolve) => {
        desktopAPI.postProcessing.onStatus((event) => event.status === wanted && resolve(event))
      }),
    status,
  )
}

test('a translation that a kill interrupted is tried again, and a recording kept here stays here', async () => {
  const { app, page, db, cloud, account, computer } = await launchReady({
    models: { llm: testModels.slow, embedding: null },
  })
  const recording = { clientStagingId: ID, segments: meetingSegments(6), title: 'Interview' }
  addLocalRecording(db, dirname(db.name), account.id, recording, { sync_scope: 'local' })
  // Set before the job is queued, so that its first event is not missed.
  const running = statusIs(page, 'running')
  // The target language goes in twice, within this JSON text and as a field of the request. The
  // stored translation names it by its code, 'fr'.
  const job = { userId: account.id, togglesJson: '{"toggles":["translation"],"options":{"targetLanguage":"French"}}' }
  const reply = await page.evaluate(
    (request) => desktopAPI.postProcessing.enqueue({ ...request, targetLanguage: 'French', displayName: 'Interview' }),
    { ...job, transcriptId: `local:${ID}` },
  )
  const { queueItemId } = await running
  expect(reply).toEqual({ queueItemId })
  await app.kill()

  const { page: again } = await launchApp(computer)
  await again.locator('[data-user-menu]').waitFor()
  const own = { queueItemId, userId: account.id }
  const jobs = await again.evaluate((of) => desktopAPI.postProcessing.getQueue(of), own)
  // The next start does not resume the job by itself but marks it as failed, which is what the
  // retry below builds on.
  expect(jobs).toMatchObject([{ queueItemId, status: 'failed', displayName: 'Interview' }])

  const completed = statusIs(again, 'completed')
  expect(await again.evaluate((failed) => desktopAPI.postProcessing.retry(failed), own)).toEqual({ ok: true })
  // The same id as before the kill: a retry runs the old entry again and adds no new one.
  expect(await completed).toMatchObject({ queueItemId, result: { perSegmentTranslationApplied: true } })
  const stored = await waitUntil('the translation', () =>
    again.evaluate((id) => desktopAPI.transcript.listLocalTranslations([id]), ID),
  )
  // Six segments went in, so six translated ones have to come out.
  expect(stored).toMatchObject({ translations: [{ language: 'fr', translatedSegments: { length: 6 } }] })
  expect(JSON.stringify(cloud.requests)).not.toContain('of the budget')
})
