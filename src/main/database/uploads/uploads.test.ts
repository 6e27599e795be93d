/*
 * Runs the upload queue and the recording sessions against a database in memory, made anew in each
 * test. Small helpers insert rows, as ADA unless told otherwise, and the tests check what the
 * calls at start, after an upload or at clean-up leave behind. BEN is the second person, whose
 * calls must not change ADA's rows. One test also goes through the transcript cache and the
 * forgetting of a cloud recording, because both are expected to change session rows.
 */
import type { UserId } from '@shared/ids'
import type { RecordingSessionRow } from '@shared/recordings/session-row'
import { ADA, BEN, memoryDatabase } from '@test/fixtures/database'
import { describe, expect, test } from 'vitest'
import { deleteCachedTranscript, upsertAndPruneTranscripts } from '../cache/cached-transcripts'
import { forgetCloudRecording } from '../local/forget-recording'
import type { Db } from '../statements'
import * as sessions from './recording-sessions'
import * as uploads from './upload-queue'

describe('the upload queue', () => {
  // Rows share the session 's' and the time 1 unless a test overrides them, so they count as
  // duplicates of each other and only the id decides their order.
  const add = (db: Db, id: string, row: Partial<uploads.NewUpload> = {}, userId = ADA) =>
    uploads.enqueueUpload(db, userId, { id, session_id: 's', friendly_name: id, created_at: 1, ...row })
  const idsOf = (db: Db, userId: UserId) => uploads.getAllUploads(db, userId).map(({ id }) => id)

  test('takes an item that is queued again without its old back-off', () => {
    const db = memoryDatabase()
    // The first three are attempt columns, which enqueueUpload does not pick, so the new row gets
    // the table's defaults for them. The media id is an item column and is carried over.
    add(db, 'again', { next_attempt_at: 100, video_attempt: 3, video_pending_media_id: 'stale', audio_media_id: 'a' })
    const [again] = uploads.getAllUploads(db, ADA)
    expect(again).toMatchObject({ video_attempt: 0, video_pending_media_id: null, audio_media_id: 'a' })
  })

  test('after a crash holds one waiting upload for each session', () => {
    const db = memoryDatabase()
    add(db, 'b')
    add(db, 'a', { status: 'uploading' })
    add(db, 'done', { status: 'completed', created_at: 0 })
    add(db, 'other', { session_id: 'another' })
    // The reset turns 'a' back to pending and counts 1. Then 'b' goes, because (1, 'a') comes
    // before (1, 'b'). 'done' is older than both but not open, so it neither goes nor counts as
    // the first.
    expect([uploads.resetStuckUploads(db), uploads.collapseDuplicateNonTerminalUploads(db)]).toEqual([1, 1])
    expect(idsOf(db, ADA)).toEqual(['done', 'a', 'other'])
    expect(uploads.getNonTerminalUploadForSession(db, ADA, 's')).toMatchObject({ id: 'a', status: 'pending' })
  })

  test("never sends or touches one person's recording for another; a row without an owner is anybody's", () => {
    const db = memoryDatabase()
    add(db, 'hers', { friendly_name: `"Q&A" – it's 🎉` })
    add(db, 'hers-done', { status: 'completed' })
    add(db, 'nobodys', { status: 'failed' })
    // enqueueUpload needs a user, so the owner can only be taken away afterwards.
    db.exec("UPDATE upload_queue SET user_id = NULL WHERE id = 'nobodys'")
    const before = uploads.getAllUploads(db, ADA)
    uploads.updateUploadItem(db, BEN, 'hers', { status: 'failed' })
    uploads.removeUploadItem(db, BEN, 'hers')
    uploads.clearCompletedUploads(db, BEN)
    expect(idsOf(db, BEN)).toEqual(['nobodys'])
    // Whole rows are compared, so a change to any column of hers would show, not just a missing
    // row.
    expect(uploads.getAllUploads(db, ADA)).toEqual(before)
    uploads.clearCompletedUploads(db, ADA)
    expect(idsOf(db, ADA)).toEqual(['hers', 'nobodys'])
  })
})

describe('recording sessions', () => {
  const add = (db: Db, session_id: string, row: Partial<RecordingSessionRow> = {}) =>
    sessions.createSession(db, ADA, { session_id, status: 'recording', recording_type: 'screen', ...row })

  test('go from recording to uploaded, and keep the ids they have', () => {
    const db = memoryDatabase()
    add(db, 'crashed')
    add(db, 'sent', { transcript_id: 't' })
    // The null transcript id is turned into undefined, which leaves 't' in place. The row also
    // stops being 'recording', so the reset below counts only 'crashed'.
    sessions.markSessionUploaded(db, ADA, 'sent', { audioMediaId: 'audio', transcriptId: null })
    expect(sessions.resetStuckSessions(db)).toBe(1)
    expect(sessions.getSession(db, ADA, 'crashed')).toMatchObject({ status: 'stopped', phase: 'stopped' })
    expect(sessions.getUploadedSessionsAwaitingRelease(db)).toMatchObject([
      { phase: 'uploaded', audio_media_id: 'audio', transcript_id: 't', uploaded_at: expect.any(Number) },
    ])
  })

  test('go with the recording that they became in the account, unless their film is still here', () => {
    const db = memoryDatabase()
    add(db, 'sent', { status: 'uploaded', audio_media_id: 'sound', files_released_at: 1 })
    add(db, 'other', { status: 'uploaded', audio_media_id: 'other', files_released_at: 1 })
    add(db, 'here', { status: 'stopped', transcript_id: 't' })
    // The media id 'sound' matches the audio of 'sent' and links the two; 'other' has no match and
    // stays without a transcript.
    upsertAndPruneTranscripts(db, ADA, [{ id: 't', mediaId: 'sound' }])
    expect(sessions.getSession(db, ADA, 'sent')).toMatchObject({ transcript_id: 't' })
    deleteCachedTranscript(db, ADA, 't')
    forgetCloudRecording(db, ADA, 't')
    const left = sessions.getRecentSessions(db, ADA, 9).map((row) => [row.session_id, row.transcript_id])
    // 'sent' had its files released and goes. 'here' is only stopped, so it stays and just loses
    // its link. Sorting makes the check independent of rows created in the same millisecond.
    expect(left.sort()).toEqual([
      ['here', null],
      ['other', null],
    ])
  })

  test('are cleaned up only when nothing of them is left here, and only by their owner', () => {
    const db = memoryDatabase()
    add(db, 'unsent', { status: 'stopped', created_at: 1 })
    add(db, 'held', { status: 'uploaded', created_at: 2 })
    add(db, 'released', { status: 'uploaded', files_released_at: 1, created_at: 3 })
    add(db, 'discarded', { status: 'discarded', created_at: 4 })
    add(db, 'newest', { status: 'discarded', created_at: 5 })
    // Had this call worked, 'unsent' would count as discarded and be deleted below.
    sessions.updateSession(db, BEN, 'unsent', { status: 'discarded' })
    sessions.deleteSessionRow(db, BEN, 'held')
    expect([sessions.cleanupOldSessions(db, BEN, 0), sessions.getRecentSessions(db, BEN, 9)]).toEqual([0, []])
    // Keeping one row passes over 'newest'. Of the other four, 'discarded' and 'released' go;
    // 'held' still has its files and 'unsent' was never uploaded.
    expect(sessions.cleanupOldSessions(db, ADA, 1)).toBe(2)
    // 'newest' is still in the table, but the list leaves out discarded sessions.
    expect(sessions.getRecentSessions(db, ADA, 9).map((row) => row.session_id)).toEqual(['held', 'unsent'])
  })
})
