/*
 * Stored meetings and transcripts are asked about by id, and the answers show whether cloud AI may
 * have their text. Both ways to permission are tried, the general setting and the choice for one
 * meeting, and then the cases where looking up fails.
 */
import { createMeetingSession } from '@main/database/meetings/meeting-sessions'
import { setSetting } from '@main/database/settings'
import { setCurrentUserId } from '@main/session'
import { BEN } from '@test/fixtures/database'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { expect, test } from 'vitest'

const KEPT = 'kept-on-this-computer'

async function setUpMeetings() {
  const { db, desktop } = setUpStoredData()
  const meeting = { title: 'Call', detectionMethod: 'manual' } as const
  // This meeting also has the recording id `wav`, so that either id has to lead to the same local
  // meeting.
  createMeetingSession(db, { ...meeting, id: 'here', processingScope: 'local', recordingSessionId: 'wav' })
  createMeetingSession(db, { ...meeting, id: 'there', processingScope: 'cloud' })
  createMeetingSession(db, { ...meeting, id: 'unsaid' })
  await desktop.cache.setTranscripts([
    { id: 'shared', syncScope: 'text' },
    { id: 'private', syncScope: 'private' },
  ])
  return { db, ...desktop }
}

// With two references the stricter one wins: the local meeting `here` stays local although the
// transcript `shared` is in the cloud.
test.each([
  { recording: { meetingSessionId: 'there' }, scope: 'cloud' },
  { recording: { transcriptId: 'shared' }, scope: 'cloud' },
  { recording: { meetingSessionId: 'here' }, scope: KEPT },
  { recording: { meetingSessionId: 'wav' }, scope: KEPT },
  { recording: { transcriptId: 'local:a' }, scope: KEPT },
  { recording: { transcriptId: 'private' }, scope: KEPT },
  { recording: { meetingSessionId: 'here', transcriptId: 'shared' }, scope: KEPT },
  { recording: { meetingSessionId: 'unsaid' }, scope: 'unknown' },
  { recording: { transcriptId: 'never-seen' }, scope: 'unknown' },
  { recording: {}, scope: 'unknown' },
])('$recording is $scope, and anything but the cloud needs the setting', async ({ recording, scope }) => {
  const { meeting } = await setUpMeetings()
  const isCloud = scope === 'cloud'
  // An unknown scope is treated like a local one until the setting is on.
  expect(await meeting.cloudAiDecision(recording)).toMatchObject({
    scope,
    allowed: isCloud,
    keptOnThisComputer: !isCloud,
  })
  setSetting('local_recordings_ai', 'cloud')
  expect(await meeting.cloudAiDecision(recording)).toMatchObject({ scope, allowed: true, settingOn: true })
})

test("a meeting's own choice follows it into its recording, and counts only for its owner", async () => {
  const { meeting, saveQueue } = await setUpMeetings()
  const isAllowed = async () => (await meeting.cloudAiDecision({ transcriptId: 'local:a' })).allowed
  // Only the meeting kept here takes a choice; the one in the cloud turns it down.
  expect(await meeting.setCloudAiForMeeting('there', true)).toEqual({ ok: false })
  expect(await meeting.setCloudAiForMeeting('here', true)).toEqual({ ok: true })
  expect(await meeting.cloudAiDecision({ meetingSessionId: 'wav' })).toMatchObject({ allowed: true, optedIn: true })
  // Nothing ties the transcript to the meeting yet. The queue entry below does, although it stores
  // the id with another prefix than the one asked about.
  expect(await isAllowed()).toBe(false)
  await saveQueue.insert({ id: 'here' })
  await saveQueue.update('here', { transcript_id: 'local-staging:a' })
  expect(await isAllowed()).toBe(true)

  // The rows stay as they are and only the user changes, so the refusal comes from the ownership
  // check.
  setCurrentUserId(BEN)
  expect(await isAllowed()).toBe(false)
  expect(await meeting.setCloudAiForMeeting('here', false)).toEqual({ ok: false })
})

test('a failing database or a reference that is none is a refusal', async () => {
  const { db, meeting } = await setUpMeetings()
  expect(await meeting.cloudAiDecision(null as never)).toMatchObject({ allowed: false })
  // This meeting was allowed as a cloud meeting before. Without the table its lookup throws, and
  // the scope already known from the meeting row must not let it through.
  db.exec('DROP TABLE meeting_save_queue')
  expect(await meeting.cloudAiDecision({ meetingSessionId: 'there' })).toMatchObject({ allowed: false })
})
