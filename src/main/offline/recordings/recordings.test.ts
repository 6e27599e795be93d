import { existsSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { upsertLocalAudioPath } from '@main/database/local/audio-paths'
import { saveLocalChapters } from '@main/database/local/chapters'
import { saveLocalEnrichment } from '@main/database/local/enrichment'
import { upsertLocalTranslation } from '@main/database/local/translations'
import { saveMeetingNotes } from '@main/database/meetings/meeting-notes'
import { ensureMeetingSessionExists, getMeetingSession } from '@main/database/meetings/meeting-sessions'
import { insertSaveQueueItem } from '@main/database/meetings/save-queue'
import { type Db, execute, selectAll, storedTablesOf } from '@main/database/statements'
import { markLocalRowTrashed } from '@main/database/sync/pending-sync'
import { markReadyForSync, markSynced, markUploading } from '@main/database/sync/pending-sync-states'
import { setCurrentUserId } from '@main/session'
import { asStagingId, type StagingId } from '@shared/ids'
import { ADA, BEN } from '@test/fixtures/database'
import { addLocalRecording, addSyncRow } from '@test/fixtures/local-recording'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { expect, test } from 'vitest'
import { writeStagingFile } from './staging-file'

const STAGING_ID = asStagingId('a')

function setUpRecordings() {
  const { db, desktop, userDataDir } = setUpStoredData()
  const add = addLocalRecording.bind(null, db, userDataDir)
  return { db, queue: desktop.offline.queue, userDataDir, add }
}

test("the list holds the user's recordings that are not safely in the cloud, under their present names", async () => {
  const { db, queue, add } = setUpRecordings()
  add(ADA, { clientStagingId: 'kept', title: ' Team \n call ' }, { sync_scope: 'local' })
  for (const clientStagingId of ['waiting', 'in-cloud', 'trashed']) add(ADA, { clientStagingId })
  add(BEN, { clientStagingId: 'his' })
  markSynced(db, 'row-kept', null, null)
  markSynced(db, 'row-in-cloud', 't', 'media')
  markLocalRowTrashed(db, ADA, asStagingId('trashed'))
  saveLocalEnrichment(db, {
    stagingId: asStagingId('waiting'),
    suggestedTranscriptName: '**“budget_review”**',
    oneLinerSummary: '"*"',
  })
  expect(await queue.listAllForUser()).toMatchObject({
    rows: [
      { client_staging_id: 'waiting', title: null, suggestedName: 'budget review', oneLinerSummary: null },
      { client_staging_id: 'kept', title: 'Team call' },
    ],
  })

  add(ADA, { clientStagingId: 'kept', title: 'Renamed' })
  expect(await queue.listAllForUser()).toMatchObject({ rows: [{}, { title: 'Renamed' }] })
})

test("notes beside a recording get a meeting under that recording's title", async () => {
  const { db } = setUpRecordings()
  await writeStagingFile({ clientStagingId: STAGING_ID, segments: [], title: 'Team call' })
  saveMeetingNotes(db, 'local-staging:a', { rawContent: 'typed' })
  expect(getMeetingSession(db, 'local-staging:a')).toMatchObject({ title: 'Team call' })
})

test('a list that was asked for one user is not returned to the next', async () => {
  const { queue, add } = setUpRecordings()
  add(ADA, { clientStagingId: 'a' })
  const asked = queue.listAllForUser()
  setCurrentUserId(BEN)
  expect(await asked).toMatchObject({ ok: false, code: 'NO_USER' })
})

test("a meeting is stranded when it was neither saved nor synced, and is nobody else's", async () => {
  const { db, queue } = setUpRecordings()
  for (const id of ['lost', 'saved', 'synced', 'his']) ensureMeetingSessionExists(db, `local-staging:${id}`)
  ensureMeetingSessionExists(db, 'cloud-meeting')
  addSyncRow(db, BEN, 'saved')
  upsertLocalAudioPath(db, BEN, 't', '/staging/synced.wav')
  insertSaveQueueItem(db, BEN, { id: 'm', transcript_id: 'local-staging:his' })
  expect(await queue.listStrandedStaging()).toMatchObject({
    rows: [{ client_staging_id: 'lost', title: 'Local recording' }],
  })
  setCurrentUserId(null)
  expect(await queue.listStrandedStaging()).toMatchObject({ code: 'NO_USER' })
})

test('a recording is read with its action items, and without guessed names once nobody works on them', async () => {
  const { db, queue, add } = setUpRecordings()
  const guessed = { speakersPending: true, speakerNames: { A: 'Ben' } }
  const { jsonPath } = add(ADA, { clientStagingId: 'a', ...guessed }, { initial_state: 'enriching' })
  saveLocalEnrichment(db, { stagingId: STAGING_ID, parsedActionItems: [{ action: 'Call' }] })
  expect(await queue.readStagingJson(STAGING_ID)).toMatchObject({
    ok: true,
    ...guessed,
    actionItems: [{ key: 'local-0' }],
  })
  markReadyForSync(db, ADA, STAGING_ID)
  expect(await queue.readStagingJson(STAGING_ID)).toEqual(
    expect.objectContaining({ speakersPending: false, speakerNames: {} }),
  )

  writeFileSync(jsonPath, '{"segments": 3}')
  expect(await queue.readStagingJson(STAGING_ID)).toMatchObject({ code: 'READ_FAILED' })
  rmSync(jsonPath)
  expect(await queue.readStagingJson(STAGING_ID)).toMatchObject({ code: 'NOT_FOUND' })
})

test.each(['his', '%', 'h_s', '*', '', '../his', 7 as never])('the id %j reads and deletes nothing', async (id) => {
  const { queue, add } = setUpRecordings()
  const { jsonPath } = add(BEN, { clientStagingId: 'his' })
  expect(await queue.readStagingJson(asStagingId(id))).toMatchObject({ code: 'NOT_FOUND' })
  expect(await queue.deleteLocalRow(asStagingId(id))).toMatchObject({ code: 'NOT_FOUND' })
  expect(existsSync(jsonPath)).toBe(true)
})

test('a path that leads out of the staging folder is neither read nor deleted', async () => {
  const { db, queue, userDataDir } = setUpRecordings()
  const outside = join(userDataDir, 'a.json')
  writeFileSync(outside, JSON.stringify({ clientStagingId: 'a', segments: [] }))
  addSyncRow(db, ADA, 'a', { staging_json_path: outside })
  expect(await queue.readStagingJson(STAGING_ID)).toMatchObject({ code: 'NOT_FOUND' })
  expect(await queue.deleteLocalRow(STAGING_ID)).toMatchObject({ ok: true, filesDeleted: 0 })
  expect(existsSync(outside)).toBe(true)
})

test('deleting for good leaves no file and no row of the recording, and all of the one whose id begins alike', async () => {
  const { db, queue, add, userDataDir } = setUpRecordings()
  const everyRow = () =>
    storedTablesOf(db).flatMap(({ name, type }) => (type === 'table' ? selectAll(db, `SELECT * FROM ${name}`) : []))
  add(ADA, { clientStagingId: 'ab' })
  leaveTraces(db, asStagingId('ab'))
  const before = everyRow()
  add(ADA, { clientStagingId: 'a' })
  leaveTraces(db, STAGING_ID)
  writeFileSync(join(userDataDir, 'offline-staging', 'a.shot-1.png'), '')

  expect(await queue.deleteLocalRow(STAGING_ID)).toEqual({ ok: true, clientStagingId: 'a', filesDeleted: 3 })
  expect(everyRow()).toEqual(before)
  markUploading(db, 'row-ab')
  expect(await queue.deleteLocalRow(asStagingId('ab'))).toMatchObject({ code: 'SYNCING' })
  expect(readdirSync(join(userDataDir, 'offline-staging'))).toEqual(['ab.json', 'ab.wav'])
})

function leaveTraces(db: Db, stagingId: StagingId): void {
  saveMeetingNotes(db, `local-staging:${stagingId}`, { rawContent: 'typed' })
  saveMeetingNotes(db, `meeting-${stagingId}`, { rawContent: 'typed live' })
  insertSaveQueueItem(db, ADA, { id: `meeting-${stagingId}`, transcript_id: `local-staging:${stagingId}` })
  saveLocalEnrichment(db, { stagingId })
  saveLocalChapters(db, { stagingId, chapters: [], generatedAt: 1, modelId: 'm' })
  upsertLocalTranslation(db, ADA, { recordingId: stagingId, language: 'de', translatedText: 'Hallo' })
  const passage = "INSERT INTO local_ask_passages (user_id, recording_id, kind, body) VALUES (?, ?, 'transcript', 'x')"
  execute(db, passage, ADA, `local:${stagingId}`)
  const job = `
    INSERT INTO offline_llm_queue (id, user_id, source, state, payload_json, created_at, updated_at)
    VALUES (?, ?, 'summary', 'complete', ?, 1, 1)`
  execute(db, job, stagingId, ADA, JSON.stringify({ clientStagingId: stagingId }))
}
