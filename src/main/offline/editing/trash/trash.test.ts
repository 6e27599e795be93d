/*
 * Drives trashing, restoring, purging and deleting for good through the queue and the purge
 * function, then checks what is left in rows, events and files. Most tests call setUpRecordings
 * for a database, a user data folder and an add function, and look recordings up by staging id.
 * The full-disk test needs only the folder, and plays the disk error itself. The last test fills
 * many tables through leaveTraces and compares the whole database before and after.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { saveLocalChapters } from '@main/database/local/chapters'
import { addLocalCollectionMembers } from '@main/database/local/collection-members'
import { saveLocalEnrichment } from '@main/database/local/enrichment'
import { upsertLocalTranslation } from '@main/database/local/translations'
import { saveMeetingNotes } from '@main/database/meetings/meeting-notes'
import { insertSaveQueueItem } from '@main/database/meetings/save-queue'
import { upsertMessage, upsertSession } from '@main/database/offline-first/cached-chats'
import { applyLocalMutationAndEnqueue } from '@main/database/offline-first/outbound-operations'
import { type Db, execute, selectAll } from '@main/database/statements'
import { enqueueRow } from '@main/database/sync/cloud-sync-queue'
import { getSyncRow, listAllForUser, markLocalRowTrashed } from '@main/database/sync/pending-sync'
import { markSynced, markUploading } from '@main/database/sync/pending-sync-states'
import { changeStagingFile } from '@main/offline/recordings/staging-file'
import { setCurrentUserId } from '@main/session'
import { storedTablesOf } from '@node/sqlite/tables'
import { AppError } from '@shared/errors'
import { asStagingId, type StagingId } from '@shared/ids'
import { DAY } from '@shared/time/durations'
import { ADA, BEN } from '@test/fixtures/database'
import { filesHolding } from '@test/fixtures/files-holding'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { expect, test } from 'vitest'
import { purgeExpiredLocalTrash } from './purge'
import { keepReserve, withReserve } from './reserve'

/**
 * The row that add makes for the staging id a is row-a, the id that getSyncRow, markUploading and
 * markSynced take below.
 */
const STAGING_ID = asStagingId('a')

/**
 * Binds the database and the folder to addLocalRecording, so that a test passes only the user, the
 * recording and fields of the row.
 */
function setUpRecordings() {
  const { db, desktop, userDataDir, recordings } = setUpStoredData()
  const add = addLocalRecording.bind(null, db, userDataDir)
  return { db, queue: desktop.offline.queue, userDataDir, recordings, add }
}

test('a recording goes to the Trash and comes back as it was', async () => {
  const { db, queue, add, recordings } = setUpRecordings()
  const { jsonPath } = add(ADA, { clientStagingId: 'a', title: 'Team call' }, { initial_state: 'enriching' })
  // The file is compared as raw text, so a restore that left even an extra key in the JSON would
  // fail.
  const state = () => [getSyncRow(db, 'row-a'), readFileSync(jsonPath, 'utf8')]
  const before = state()
  const heard: string[] = []
  for (const name of ['trashed', 'restored'] as const) recordings.events.on(name, () => heard.push(name))
  // Asked after the state was taken, so the refusal must not have changed the row or the file
  // either.
  expect(await queue.deleteLocalRowForever(STAGING_ID)).toMatchObject({ code: 'NOT_IN_TRASH' })

  // Two requests at once must give the same time: the later one finds the row trashed already and
  // answers with the time stored there.
  const [first, second] = await Promise.all([queue.trashLocalRow(STAGING_ID), queue.trashLocalRow(STAGING_ID)])
  // The time comes from the file, so comparing it with the answers also shows that the copy agrees
  // with the row.
  const { trashedAt } = JSON.parse(readFileSync(jsonPath, 'utf8'))
  expect([first, second]).toEqual(Array(2).fill({ ok: true, clientStagingId: 'a', trashedAt }))
  expect(await queue.listAllForUser()).toMatchObject({ rows: [] })
  expect(await queue.listTrashedLocal()).toMatchObject({ rows: [{ title: 'Team call', trashedAt }] })

  await Promise.all([queue.restoreLocalRow(STAGING_ID), queue.restoreLocalRow(STAGING_ID)])
  expect(state()).toEqual(before)
  // Four calls, but two events: a repeated request changes nothing and tells nobody.
  expect(heard).toEqual(['trashed', 'restored'])
})

test('on a full disk the room that was kept free lets one more change through, once', async () => {
  const { userDataDir } = setUpRecordings()
  // Fails for as long as the reserve file exists, so the first attempt throws, withReserve removes
  // the file, and the second attempt returns.
  const change = () => {
    if (readdirSync(userDataDir).includes('room-for-deleting')) throw new AppError('SQLITE_FULL', 'disk is full')
    return 'changed'
  }
  await keepReserve()
  expect(withReserve(change)).toBe('changed')
  // The reserve is used up by now, so withReserve passes the error on without another attempt.
  const stillFull = () => {
    throw new AppError('SQLITE_FULL', 'disk is full')
  }
  expect(() => withReserve(stillFull)).toThrow('disk is full')
})

test('a recording that is in the cloud, on its way there or being changed stays', async () => {
  const { db, queue, add, recordings } = setUpRecordings()
  add(ADA, { clientStagingId: 'a' })
  // The claim has to be released before the next checks, or BUSY could hide the answers they are
  // about.
  const release = recordings.busy.claim(STAGING_ID, 'trim')
  expect(await queue.deleteLocalRow(STAGING_ID)).toMatchObject({ code: 'BUSY' })
  release?.()
  markUploading(db, 'row-a')
  expect(await queue.trashLocalRow(STAGING_ID)).toMatchObject({ code: 'SYNCING' })
  expect(await queue.deleteLocalRow(STAGING_ID)).toMatchObject({ code: 'SYNCING' })
  // The transcript id now stored in the row is what turns the refusal from SYNCING into IN_CLOUD.
  markSynced(db, 'row-a', 'transcript', 'media')
  expect(await queue.trashLocalRow(STAGING_ID)).toMatchObject({ code: 'IN_CLOUD' })
})

test("at sign-in, what has been in that user's Trash for 30 days is deleted", async () => {
  const { db, add, recordings } = setUpRecordings()
  // Signed out first, so that setting ADA below is a real change of user, after the rows are in
  // place.
  setCurrentUserId(null)
  // One case for each reason to stay, and one to go: 40 days but busy, 29 days and so too recent,
  // 90 days but another user's, and exactly 30 days, which is enough.
  for (const [userId, id, days] of [
    [ADA, 'busy', 40],
    [ADA, 'recent', 29],
    [BEN, 'his', 90],
    [ADA, 'expired', 30],
  ] as const) {
    add(userId, { clientStagingId: id })
    markLocalRowTrashed(db, userId, asStagingId(id), Date.now() - days * DAY)
  }
  add(ADA, { clientStagingId: 'kept' })
  recordings.busy.claim(asStagingId('busy'), 'redo')
  setCurrentUserId(ADA)
  // This reads the table itself, which lists trashed rows too, unlike the queue's listAllForUser.
  // ADA's rows come first, then BEN's.
  const left = () => [ADA, BEN].flatMap((userId) => listAllForUser(db, userId)).map((row) => row.client_staging_id)
  // Setting the user does not wait for the purge, so the rows are polled until the expired one is
  // gone.
  await expect.poll(left).toEqual(['busy', 'recent', 'kept', 'his'])
})

// The recording is trashed on day 100. If the clock jumps to day 9000 and stays, 9029 is still too
// early and 9031 deletes. If it returns to day 101, 130 is too early and 132 deletes.
test.each([
  ['is', [9000, 9029, 9031]],
  ['was', [9000, 101, 130, 132]],
])('a clock that %s wrong neither takes the days to look into the Trash nor adds any', async (_, days) => {
  const { db, add, recordings } = setUpRecordings()
  const purgeOnDay = (day: number) => purgeExpiredLocalTrash(recordings, db, ADA, day * DAY)
  add(ADA, { clientStagingId: 'a' })
  await purgeOnDay(100)
  markLocalRowTrashed(db, ADA, STAGING_ID, 100 * DAY)
  const purged = []
  for (const day of days) purged.push((await purgeOnDay(day)).purged)
  // Only the last day may purge the one recording, so the expected counts are 0, 0, 1 and 0, 0, 0,
  // 1.
  expect(purged).toEqual(days.map((day) => Number(day === days.at(-1))))
})

test('deleting for good leaves no row, file or word of the recording, and all of the one whose id begins alike', async () => {
  const { db, queue, add, userDataDir } = setUpRecordings()
  // Reads every stored table instead of a chosen list, so a trace left in a table nobody thought
  // of shows up as well.
  const everyRow = () =>
    storedTablesOf(db).flatMap(({ name, type }) => (type === 'table' ? selectAll(db, `SELECT * FROM ${name}`) : []))
  // Its id begins with the id that is deleted later, so a deletion that matched by prefix would
  // take its rows or files too.
  add(ADA, { clientStagingId: 'ab' })
  leaveTraces(db, asStagingId('ab'), 'The ferry leaves at nine.')
  const before = everyRow()
  const { jsonPath } = add(ADA, { clientStagingId: 'a' })
  const said = 'Nobody must hear of zeppelins. '
  // 31 characters repeated 2000 times make 62,000, far more than the short summary that replaces
  // this one below.
  leaveTraces(db, STAGING_ID, said.repeat(2000))
  // From the log into the file itself, and some of it freed before the deletion.
  db.pragma('wal_checkpoint')
  saveLocalEnrichment(db, { stagingId: STAGING_ID, summaryMarkdown: said })
  await queue.renameLocalRow(STAGING_ID, said)
  writeFileSync(`${jsonPath}.draft`, said)
  // Shows that the word really is on the disk beforehand; without this, finding it nowhere at the
  // end would prove nothing.
  expect(filesHolding(userDataDir, 'zeppelins')).toHaveLength(4)

  // Not awaited yet, so that the change below arrives while the deletion is under way. It must be
  // refused and not write the file anew.
  const deleted = queue.deleteLocalRow(STAGING_ID)
  const lateChange = changeStagingFile(jsonPath, STAGING_ID, (file) => ({ ...file, text: said }))
  await expect(lateChange).rejects.toMatchObject({ code: 'NOT_FOUND' })
  // The three files are the transcript, its media and the draft written above.
  expect(await deleted).toEqual({ ok: true, clientStagingId: 'a', filesDeleted: 3 })
  expect(everyRow()).toEqual(before)
  expect(readdirSync(join(userDataDir, 'offline-staging'))).toEqual(['ab.json', 'ab.wav'])
  expect(filesHolding(userDataDir, 'zeppelins')).toEqual([])
})

/**
 * Ids are built from the staging id, so the traces of two recordings can stand side by side
 * without overwriting each other.
 */
function leaveTraces(db: Db, stagingId: StagingId, text: string): void {
  saveMeetingNotes(db, `local-staging:${stagingId}`, { rawContent: text })
  // These notes carry the meeting's id and not the recording's; the save queue item below is what
  // links the two.
  saveMeetingNotes(db, `meeting-${stagingId}`, { rawContent: text })
  insertSaveQueueItem(db, ADA, { id: `meeting-${stagingId}`, transcript_id: `local-staging:${stagingId}` })
  saveLocalEnrichment(db, { stagingId, summaryMarkdown: text })
  saveLocalChapters(db, { stagingId, chapters: [{ start: 0, end: 1, headline: text }], generatedAt: 1, modelId: 'm' })
  upsertLocalTranslation(db, ADA, { recordingId: stagingId, language: 'de', translatedText: text })
  addLocalCollectionMembers(db, ADA, 'collection', [stagingId])
  const job = `
    INSERT INTO offline_llm_queue (id, user_id, source, state, payload_json, created_at, updated_at)
    VALUES (?, ?, 'summary', 'complete', ?, 1, 1)`
  execute(db, job, stagingId, ADA, JSON.stringify({ clientStagingId: stagingId, text }))
  enqueueRow(
    db,
    `job-${stagingId}`,
    ADA,
    'local_transcript_create',
    JSON.stringify({ clientStagingId: stagingId, text }),
  )
  const chat = { id: `chat-${stagingId}`, user_id: ADA, title: text, transcript_id: `local:${stagingId}` }
  const change = { entity_type: 'ai_chat_session', entity_id: chat.id, op_type: 'update', payload: chat } as const
  applyLocalMutationAndEnqueue(db, ADA, change, () => upsertSession(db, chat))
  // The message names only its chat, so it can be found only by way of the session's
  // transcript_id.
  upsertMessage(db, ADA, { id: `message-${stagingId}`, session_id: chat.id, role: 'user', content: text })
}
