/*
 * Follows saves through the queue, from the first uploaded part to completion, by the calls a page
 * uses. The tests check who owns a row, which statuses may complete, and how parts arriving by
 * meeting id or by streaming id end up in one row. The signed-in user and the recording state are
 * shared outside the queue, so tests set them in step.
 */
import { setRecordingState } from '@main/recording/state'
import { setCurrentUserId } from '@main/session'
import { ADA, BEN } from '@test/fixtures/database'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { expect, onTestFinished, test } from 'vitest'

const IDS = { transcript_id: 't', media_id: 'media' }
/**
 * Every part has 10 bytes, so a total of 20 means two parts were counted.
 */
const partOf = (sessionId: string, uploadId: string, partNumber: number, ETag = 'tag') => ({
  sessionId,
  uploadId,
  storagePath: 'audio/m',
  part: { partNumber, ETag, sizeBytes: 10 },
})

test("a save belongs to the signed-in user, whatever the page says, and is out of everybody else's reach", async () => {
  const { saveQueue } = setUpStoredData().desktop
  // The row names another owner on purpose. It is stored under the signed-in user all the same.
  const row = { id: 'm', user_id: BEN, title: 'Hers', status: 'uploaded', ...IDS } as const
  expect(await saveQueue.insert(row)).toEqual({ success: true, inserted: true })
  await saveQueue.recordIncrementalPart(partOf('m', 'up', 1))
  const before = await saveQueue.get('m')
  expect(before).toMatchObject({ user_id: ADA })

  // Runs once for another account and once for nobody. The writes must leave the row as it was,
  // which the comparison at the end confirms.
  for (const userId of [BEN, null]) {
    setCurrentUserId(userId)
    await saveQueue.insert({ id: 'm', title: 'His' })
    await saveQueue.delete('m')
    expect(await saveQueue.update('m', { title: 'His' })).toMatchObject({ success: false })
    expect(await saveQueue.markCompleted('m')).toMatchObject({ success: false })
    expect(await saveQueue.recordIncrementalPart(partOf('m', 'up', 2))).toMatchObject({ success: false })
    // Only the absence of the upload is checked, as the reply need not be the same for another
    // account and for nobody.
    expect(await saveQueue.getIncrementalState('m')).not.toMatchObject({ state: { uploadId: 'up' } })
    expect([await saveQueue.get('m'), await saveQueue.getAllNonComplete()]).toEqual([null, []])
  }
  expect(await saveQueue.insert({ id: 'new' })).toEqual({ success: false, error: 'NOT_AUTHENTICATED' })
  setCurrentUserId(ADA)
  expect(await saveQueue.get('m')).toEqual(before)
})

test('the list of unfinished saves leaves the pictures of their notes behind', async () => {
  const { saveQueue } = setUpStoredData().desktop
  const notes = `Larch ![](data:image/png;base64,${'A'.repeat(50_000)})`
  await saveQueue.insert({ id: 'm', notes_markdown: notes })
  // The pattern spans the whole JSON: it must contain the start of the notes and have at most
  // 2,000 characters, far below the 50,000 of the picture.
  expect(JSON.stringify(await saveQueue.getAllNonComplete())).toMatch(/^(?=.*Larch).{1,2000}$/)
  expect((await saveQueue.get('m'))?.notes_markdown).toBe(notes)
})

// Uploading completes only with allowFromUploading, and failed not even then. An empty transcript
// id counts as missing, just like a null one.
test.each([
  { row: { status: 'uploaded', ...IDS }, outcome: 'complete' },
  { row: { status: 'enhancing', ...IDS }, outcome: 'complete' },
  { row: { status: 'uploading', ...IDS }, allowFromUploading: true, outcome: 'complete' },
  { row: { status: 'uploading', ...IDS }, outcome: 'ILLEGAL_PRIOR_STATUS' },
  { row: { status: 'failed', ...IDS }, allowFromUploading: true, outcome: 'ILLEGAL_PRIOR_STATUS' },
  { row: { status: 'uploaded', ...IDS, transcript_id: '' }, outcome: 'MISSING_IDS' },
  { row: { status: 'uploaded', ...IDS, media_id: null }, outcome: 'MISSING_IDS' },
] as const)('completing $row gives $outcome', async ({ row, outcome, ...options }) => {
  const { saveQueue } = setUpStoredData().desktop
  // The case's own fields come last and override these. A completion clears the earlier error but
  // keeps the retry count of 2.
  await saveQueue.insert({ id: 'm', retry_count: 2, error_message: 'earlier', ...row })
  const reply = await saveQueue.markCompleted('m', options)
  const isComplete = outcome === 'complete'
  // The reply says completed, while the stored status is complete. A refusal names the reason and
  // leaves the row's fields alone.
  expect(reply).toMatchObject(isComplete ? { status: 'completed' } : { code: outcome, details: { id: 'm' } })
  expect(await saveQueue.get('m')).toMatchObject(
    isComplete ? { status: outcome, retry_count: 2, error_message: null } : row,
  )
})

test('nothing but a completion completes, and a second one only refreshes the write-up', async () => {
  const { saveQueue } = setUpStoredData().desktop
  await saveQueue.insert({ id: 'm', status: 'complete' })
  // Status, id, owner and the key that is no column are all ignored, while the two ids in the same
  // call are stored.
  await saveQueue.update('m', { status: 'complete', id: 'other', user_id: BEN, 'title = 1 --': '', ...IDS } as never)
  expect(await saveQueue.get('m')).toMatchObject({ status: 'pending_upload', ...IDS })

  // Brings the save to a status from which it may complete.
  await saveQueue.update('m', { status: 'uploaded' })
  await saveQueue.markCompleted('m', { enhancedMarkdown: 'first' })
  // The second completion reports noop, yet its write-up replaces the first.
  expect(await saveQueue.markCompleted('m', { enhancedMarkdown: 'second' })).toEqual({ success: true, status: 'noop' })
  expect(await saveQueue.get('m')).toMatchObject({ enhanced_markdown: 'second' })
  expect(await saveQueue.getAllNonComplete()).toEqual([])
})

test('a save that failed for good is no longer driven, but can still be recovered', async () => {
  const { saveQueue } = setUpStoredData().desktop
  await saveQueue.insert({ id: 'again', status: 'failed', retry_count: 2, created_at: 1 })
  // Three failed tries take a save off the pending list, while two do not. It stays among the
  // unfinished ones, where it can be recovered.
  await saveQueue.insert({ id: 'given-up', status: 'failed', retry_count: 3, created_at: 2 })
  expect(await saveQueue.getPending()).toMatchObject([{ id: 'again' }])
  expect(await saveQueue.getAllNonComplete()).toMatchObject([{ id: 'again' }, { id: 'given-up' }])
})

test("the first part of a live upload creates the meeting's row, and the save at Stop fills it", async () => {
  const { saveQueue } = setUpStoredData().desktop
  // Ties the streaming session to meeting m. Through this the first part finds its meeting before
  // any row exists, while a part of an unknown session is turned down.
  setRecordingState({ kind: 'meeting', sessionId: 'stream', meetingSessionId: 'm' })
  // The recording state outlives the test, so it is reset even if an expectation fails.
  onTestFinished(() => void setRecordingState({ kind: 'none' }))
  expect(await saveQueue.recordIncrementalPart(partOf('unknown', 'up', 1))).toMatchObject({ success: false })
  expect(await saveQueue.recordIncrementalPart(partOf('stream', 'up', 1))).toMatchObject({ totalParts: 1 })
  const live = { id: 'm', streaming_session_id: 'stream', status: 'uploading_incremental', r2_upload_id: 'up' }
  expect(await saveQueue.getPending()).toMatchObject([live])

  const content = { title: 'Call', notes_markdown: 'typed', transcript_json: '[]' }
  // The row exists already, so this fills in its content but does not reset the status or the
  // upload id of the running upload.
  await saveQueue.insert({ id: 'm', status: 'pending_upload', r2_upload_id: null, ...content })
  // The title is filled by now, so it stays Call.
  await saveQueue.insert({ id: 'm', title: 'Second save' })
  expect(await saveQueue.get('m')).toMatchObject({ ...live, ...content })

  await saveQueue.update('m', { status: 'uploading' })
  // A part that arrives after Stop is counted, but must not turn the status back to
  // uploading_incremental.
  expect(await saveQueue.recordIncrementalPart(partOf('stream', 'up', 2))).toMatchObject({ totalParts: 2 })
  expect(await saveQueue.get('m')).toMatchObject({ status: 'uploading' })
})

test('parts are kept in order and once each, and a new upload starts afresh', async () => {
  const { saveQueue } = setUpStoredData().desktop
  await saveQueue.insert({ id: 'm', streaming_session_id: 'stream' })
  expect(await saveQueue.getIncrementalState('m')).toEqual({ success: true, state: null })
  // Part 7 belongs to another upload and is gone once the first part of up arrives.
  await saveQueue.recordIncrementalPart(partOf('m', 'abandoned', 7))
  await saveQueue.recordIncrementalPart(partOf('stream', 'up', 10))
  await saveQueue.recordIncrementalPart(partOf('m', 'up', 2))
  // Part 2 is sent again and replaces its earlier copy: parts 2 and 10 make 20 bytes, not 30.
  expect(await saveQueue.recordIncrementalPart(partOf('m', 'up', 2, 'resent'))).toMatchObject({
    totalParts: 2,
    totalBytes: 20,
  })
  // The order is by number, as 10 would come before 2 if compared as text.
  expect(await saveQueue.getIncrementalState('stream')).toMatchObject({
    state: { uploadId: 'up', parts: [{ partNumber: 2, ETag: 'resent' }, { partNumber: 10 }] },
  })
})
