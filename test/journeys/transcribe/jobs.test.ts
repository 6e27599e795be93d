import { copyFileSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import { readLocalChaptersForReader } from '@main/database/local/chapters'
import { getLocalEnrichment } from '@main/database/local/enrichment'
import { type Db, selectRow } from '@main/database/statements'
import { computeSha256 } from '@main/files/sha256'
import type { StagingTranscript } from '@shared/recordings/transcript'
import { speech } from '@test/fixtures/engines'
import { speakerAgreement, wordErrors } from '@test/fixtures/speech-scores'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { waitUntil } from '@test/fixtures/wait-until'
import { expect, test } from 'vitest'
import { launchReady, transcribeFile, watchJobs } from '../support/transcription-steps'

const ONE_LINER = 'The team will send the budget on Monday and finish the contract next month.'

async function storedRecording(db: Db) {
  const row = await waitUntil('a listed recording', () =>
    selectRow<OfflineSyncRow>(db, 'SELECT * FROM offline_pending_sync'),
  )
  const file: StagingTranscript = JSON.parse(readFileSync(row.staging_json_path, 'utf8'))
  return { row, file, id: row.client_staging_id }
}

test('a file becomes a recording with speakers, a summary and chapters, and is not transcribed twice unasked', async () => {
  const source = join(temporaryFolder(), '-an "interview".wav')
  copyFileSync(speech.people.path, source)
  const { app, page, db } = await launchReady()
  const jobs = await watchJobs(page)

  const queued = await transcribeFile(page, source)
  expect(queued).toMatchObject({ ok: true, queued: true, position: 0 })
  const ending = await jobs.ending()
  expect(ending).toMatchObject({ type: 'completed' })

  const events = await jobs.events()
  const percents = events.flatMap((event) => (event.type === 'progress' ? event.percent : []))
  expect([...new Set(events.map(({ type }) => type))]).toEqual(['enqueued', 'started', 'progress', 'completed'])
  expect(percents).toEqual(percents.toSorted((a, b) => a - b))
  expect(percents.at(-1)).toBe(100)

  const { row, file, id } = await storedRecording(db)
  const { truth } = speech.people
  const { words, errors } = wordErrors(truth.segments, file.segments)
  expect(errors / words).toBeLessThan(0.02)
  expect(speakerAgreement(truth.segments, file.segments).share).toBeGreaterThan(0.85)
  expect(file.aiSummary?.content).toContain('The budget is almost done')
  expect(getLocalEnrichment(db, id)?.oneLinerSummary).toBe(ONE_LINER)
  await expect.poll(() => readLocalChaptersForReader(db, id)).toMatchObject([{ start: 0, end: file.durationSeconds }])
  expect(row).toMatchObject({ state: 'synced', sync_scope: 'local', source_filename: '-an "interview".wav' })

  expect(await transcribeFile(page, source)).toMatchObject({
    code: 'ALREADY_TRANSCRIBED',
    prior: { jobId: ending.jobId },
  })
  const digest = await computeSha256(speech.people.path)
  expect(await computeSha256(source)).toBe(digest)
  expect(await computeSha256(row.staging_audio_path ?? '')).toBe(digest)
  expect(readdirSync(join(app.userDataDir, 'temporary'))).toEqual([])
})
