/*
 * Each test runs the real queries against its own in-memory database and reads the rows back
 * through the module's own getters. They pin down which value survives when several writers touch
 * one meeting, how both forms of a recording's id reach one row, and how a save-queue row decides
 * whose meeting it is.
 */
import { ADA, BEN, memoryDatabase } from '@test/fixtures/database'
import { expect, test } from 'vitest'
import { getMeetingNotes, lineTimesForTranscript, saveMeetingNotes, saveSummaryWriteUp } from './meeting-notes'
import {
  createMeetingSession,
  getMeetingSession,
  linkRecordingSessionToLiveMeeting,
  listMeetingSessions,
  resolveMeetingLocalModeHint,
  updateMeetingSession,
} from './meeting-sessions'
import { insertSaveQueueItem } from './save-queue'

const CALL = { title: 'Call', detectionMethod: 'calendar' } as const

test('a meeting keeps its identity, its values under notes, and the link to its first recording', () => {
  const db = memoryDatabase()
  const created = createMeetingSession(db, { ...CALL, id: 'm', attendees: ['a', 'b'] })
  // None of these three columns is in the session module's CHANGEABLE list, so pickColumns drops
  // them and the row stays as created.
  updateMeetingSession(db, 'm', { id: 'other', created_at: 1, cloud_ai_for_meeting: 1 })
  // Saving notes needs a parent row. The insert does nothing on an existing id, so 'm' keeps its
  // title and does not turn 'completed'.
  saveMeetingNotes(db, 'm', { rawContent: 'typed' })
  expect(getMeetingSession(db, 'm')).toEqual({ ...created, attendees: '["a","b"]', status: 'recording' })
  expect(['first', 'second'].map((wav) => linkRecordingSessionToLiveMeeting(db, 'm', wav))).toEqual([true, false])

  createMeetingSession(db, { ...CALL, id: 'over' })
  updateMeetingSession(db, 'over', { status: 'completed' })
  // The link is still null here; the status alone makes the update match no row.
  expect(linkRecordingSessionToLiveMeeting(db, 'over', 'late')).toBe(false)
})

test('typed notes, line times and the write-up never overwrite each other', () => {
  const db = memoryDatabase()
  saveMeetingNotes(db, 'local-staging:a', { rawContent: 'one', lineTimesJson: 'times' })
  saveSummaryWriteUp(db, 'local-staging:a', 'write-up', 'stand-up')
  saveMeetingNotes(db, 'local-staging:a', { rawContent: 'two' })
  // A null write-up clears template_id but leaves the earlier enhanced_content in place.
  saveSummaryWriteUp(db, 'local-staging:a', null, null)
  expect(getMeetingNotes(db, 'local-staging:a')).toMatchObject({
    raw_content: 'two',
    enhanced_content: 'write-up',
    line_times_json: 'times',
    template_id: null,
    version: 3,
  })
  expect(getMeetingSession(db, 'local-staging:a')).toMatchObject({ title: 'Local recording', status: 'completed' })
})

test("both forms of a local recording's id lead to the same notes and the same meeting", () => {
  const db = memoryDatabase()
  saveMeetingNotes(db, 'local:a', { rawContent: 'one' })
  expect(getMeetingNotes(db, 'local-staging:a')?.raw_content).toBe('one')
  saveMeetingNotes(db, 'local-staging:a', { rawContent: 'two' })
  saveSummaryWriteUp(db, 'local:a', 'write-up', 'stand-up')
  expect(getMeetingNotes(db, 'local:a')).toMatchObject({ raw_content: 'two', template_id: 'stand-up' })
  // One row, since meetingKeyOf turns 'local:a' into 'local-staging:a'. It has no user_id, which
  // counts as the asking user's own.
  expect(listMeetingSessions(db, ADA, 10)).toEqual([getMeetingSession(db, 'local:a')])
})

test("a meeting and its line times are its saver's", () => {
  const db = memoryDatabase()
  saveMeetingNotes(db, 'm', { rawContent: '', lineTimesJson: 'of the meeting' })
  // Queueing the save also writes transcript_id to meeting 'm', which ties it to the recording.
  insertSaveQueueItem(db, ADA, { id: 'm', transcript_id: 'local-staging:a' })
  expect(lineTimesForTranscript(db, ADA, 'local:a')).toBe('of the meeting')
  saveMeetingNotes(db, 'local-staging:a', { rawContent: '', lineTimesJson: 'of the recording' })
  expect(lineTimesForTranscript(db, ADA, 'local:a')).toBe('of the recording')
  expect(listMeetingSessions(db, ADA, 10)).toHaveLength(2)
  // Neither row has a user_id; Ada's save hides both from Ben, 'm' by the save's id and
  // 'local-staging:a' by its transcript_id.
  expect([lineTimesForTranscript(db, BEN, 'local:a'), listMeetingSessions(db, BEN, 10)]).toEqual([null, []])
})

test('where a crashed recording belongs is decided by its meeting, else by its save', () => {
  const db = memoryDatabase()
  createMeetingSession(db, { ...CALL, id: 'm', recordingSessionId: 'wav', processingScope: 'local' })
  createMeetingSession(db, { ...CALL, id: 'local-staging:a', recordingSessionId: 'a' })
  insertSaveQueueItem(db, ADA, { id: 'm', streaming_session_id: 'wav' })
  insertSaveQueueItem(db, ADA, { id: 'n', streaming_session_id: 'stream' })
  // 'wav' takes its meeting's scope before its save is consulted, 'a' has no scope but a
  // local-staging id, and 'stream' is known only to a save. '%' is compared as plain text, not as
  // a pattern.
  const hints = ['wav', 'a', 'stream', '%', null].map((id) => resolveMeetingLocalModeHint(db, ADA, id))
  expect(hints).toEqual(['local', 'local', 'cloud', 'unknown', 'unknown'])
})
