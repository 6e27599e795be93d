import type { MeetingRow } from '@bridge/namespaces/meeting'
import { appendMessage, listSessionsForUser } from '@main/database/local/chats'
import { insertLlmJob, setJobStatus } from '@main/database/local/llm-queue'
import { getMeetingNotes, saveMeetingNotes } from '@main/database/meetings/meeting-notes'
import { getMeetingSession, updateMeetingSession } from '@main/database/meetings/meeting-sessions'
import { addNotePicture } from '@main/database/meetings/note-pictures'
import { getRecordingState, setRecordingState } from '@main/recording/state'
import { startWavBackups } from '@main/recording/wav/start'
import { setCurrentUserId } from '@main/session'
import { localChatIdOfMeeting } from '@shared/recordings/meeting-chat-id'
import { DAY } from '@shared/time/durations'
import { ADA, BEN } from '@test/fixtures/database'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { expect, onTestFinished, test } from 'vitest'

test('a meeting is started, paused, resumed and closed, and a closed one never changes again', async () => {
  const { db, desktop, page } = setUpStoredData()
  const { meeting } = desktop
  expect(await page.call('meeting:start', { title: '', processingScope: 'Local', attendees: ['Ben'] })).toMatchObject({
    id: expect.stringMatching(/^ms-\d{13}-[0-9a-z]{6}$/),
    title: 'Untitled Meeting',
    detection_method: 'manual',
    processing_scope: null,
    attendees: '["Ben"]',
  })
  const { id } = await meeting.start()
  const replies = await Promise.all([
    meeting.resume(id),
    meeting.pause(id),
    meeting.pause(id),
    meeting.resume(id),
    meeting.pause(),
  ])
  expect(replies.map(({ updated }) => updated)).toEqual([false, true, false, true, false])

  expect(await meeting.stop(id, 'nonsense')).toEqual({ stopped: true, closed: true, reason: 'closing-open-row' })
  expect(await meeting.stop(id, 'failed')).toMatchObject({ closed: false, reason: 'already-terminal' })
  await meeting.pause(id)
  expect(getMeetingSession(db, id)).toMatchObject({ status: 'completed', ended_at: expect.any(Number) })

  const failed = await meeting.start()
  await meeting.stop(failed.id, 'failed')
  expect(getMeetingSession(db, failed.id)?.status).toBe('failed')
  expect([(await meeting.stop('gone')).reason, (await meeting.stop()).reason]).toEqual(['row-missing', 'no-session-id'])
})

test('what was typed before anything was recorded is offered in one window, and goes to the next meeting', async () => {
  const { db, desktop, shell } = setUpStoredData()
  const { meeting, meetingSessions, notes } = desktop
  const other = shell.openWindow()
  const { id } = (await other.page.call('meeting:start', { title: 'Budget' })) as MeetingRow
  const typed = `Larch ![](${addNotePicture(db, id, { type: 'image/png', data: Buffer.from('board') })})`
  await notes.save(id, typed)
  const findInOther = () => other.page.call('meeting:find-unstarted')
  expect(await findInOther()).toBeNull()
  await meeting.stop(id, 'failed')
  const unstarted = { id, title: 'Budget', notes: typed }
  expect([await meeting.findUnstarted(), await findInOther()]).toEqual([null, unstarted])
  other.destroy()

  setCurrentUserId(BEN)
  expect([await meeting.findUnstarted(), await notes.load((await meeting.start({ unstartedId: id })).id)]).toEqual([
    null,
    null,
  ])
  setCurrentUserId(ADA)
  expect([await meeting.findUnstarted(), await meetingSessions.list()]).toEqual([unstarted, []])
  const next = await meeting.start({ unstartedId: id })
  expect((await notes.load(next.id))?.raw_content).toBe(typed)
  expect([await meeting.findUnstarted(), await meetingSessions.list()]).toEqual([null, [next]])
})

test.each([
  { sound: 'none', isOffered: true },
  { sound: 'some', isOffered: false },
])('a failed meeting whose backup has $sound is offered for its notes: $isOffered', async ({ sound, isOffered }) => {
  const { db, desktop } = setUpStoredData()
  const backups = startWavBackups()
  onTestFinished(() => backups.stop())
  const { id } = await desktop.meeting.start()
  setRecordingState({ kind: 'meeting', meetingSessionId: id })
  onTestFinished(() => void setRecordingState({ kind: 'none' }))
  await desktop.audio.startWriter('wav1', 16_000)
  if (sound === 'some') await desktop.audio.writeChunk(new Uint8Array(3200))
  await desktop.audio.finalizeWriter()
  expect(getMeetingSession(db, id)?.recording_session_id).toBe('wav1')
  await desktop.notes.save(id, 'Larch')
  await desktop.meeting.stop(id, 'failed')
  expect((await desktop.meeting.findUnstarted())?.notes === 'Larch').toBe(isOffered)
})

test.each([
  { state: { kind: 'meeting', meetingSessionId: 'a' }, id: 'a', owner: 'other', after: 'none' },
  { state: { kind: 'meeting' }, id: 'a', owner: 'other', after: 'none' },
  { state: { kind: 'meeting', meetingSessionId: 'b' }, id: 'a', owner: 'caller', after: 'meeting' },
  { state: { kind: 'screen' }, id: 'a', owner: 'caller', after: 'screen' },
  { state: { kind: 'meeting', meetingSessionId: 'b' }, id: undefined, owner: 'caller', after: 'none' },
  { state: { kind: 'meeting', meetingSessionId: 'b' }, id: undefined, owner: 'other', after: 'meeting' },
] as const)('a stop of $id while $owner records $state leaves $after', async ({ state, id, owner, after }) => {
  const { desktop, page, shell } = setUpStoredData()
  setRecordingState(state, owner === 'caller' ? page : shell.openWindow().page)
  onTestFinished(() => void setRecordingState({ kind: 'none' }))
  await desktop.meeting.stop(id)
  expect(getRecordingState().kind).toBe(after)
})

test("a meeting is out of another account's reach from its start, and its owner can discard all of it", async () => {
  const { db, desktop } = setUpStoredData()
  const { meeting, meetingSessions, saveQueue } = desktop
  const { id } = await meeting.start({ processingScope: 'cloud' })
  saveMeetingNotes(db, id, { rawContent: 'Hers' })

  setCurrentUserId(BEN)
  expect(await meeting.discard(id)).toEqual({ success: false, error: 'Unauthorized' })
  expect(await saveQueue.insert({ id })).toMatchObject({ success: false })
  expect(await meeting.stop(id)).toMatchObject({ closed: false })
  expect([await meetingSessions.list(), await meeting.getLocalModeHint(id)]).toEqual([[], 'unknown'])
  setCurrentUserId(null)
  expect(await meeting.discard(id)).toEqual({ success: false, error: 'NOT_AUTHENTICATED' })

  setCurrentUserId(ADA)
  expect(await meeting.getLocalModeHint(id)).toBe('cloud')
  expect(await saveQueue.insert({ id })).toEqual({ success: true, inserted: true })
  expect(await meeting.discard('')).toEqual({ success: false, error: 'Invalid sessionId' })
  expect(await meeting.discard(id)).toEqual({ success: true })
  expect([await meetingSessions.list(), await saveQueue.get(id), getMeetingNotes(db, id)]).toEqual([[], null, null])
})

test.each(['discard', 'forgetCloudMeeting'] as const)(
  'after %s the database holds no word of the meeting',
  async (way) => {
    const { db, desktop } = setUpStoredData()
    async function holdMeeting(word: string, transcriptId: string) {
      const { id } = await desktop.meeting.start({ processingScope: 'cloud' })
      await desktop.notes.save(id, word)
      await desktop.meetingChat.saveMessage(id, `${id}-question`, 'user', word)
      const ensureSession = { userId: ADA, modelUsed: 'model' }
      appendMessage(db, ADA, { sessionId: localChatIdOfMeeting(id), role: 'user', content: word, ensureSession })
      await desktop.saveQueue.insert({ id, notes_markdown: word, transcript_id: transcriptId })
      return id
    }
    await holdMeeting('Birch', 'kept')
    const id = await holdMeeting('Larch', 'gone')
    if (way === 'forgetCloudMeeting') await desktop.notes.saveEnhanced('gone', 'Larch', '[]')
    insertLlmJob(db, {
      id,
      userId: ADA,
      source: 'chat',
      payload: { op: 'ask', llmModelId: 'model', question: 'Larch' },
    })
    setJobStatus(db, id, 'complete', { resultText: 'Larch' })
    const end = () => desktop.meeting[way](way === 'discard' ? id : 'gone')
    const countOf = (word: string) => db.serialize().toString('latin1').split(word).length - 1

    setCurrentUserId(BEN)
    await end()
    expect(getMeetingNotes(db, id)).not.toBeNull()
    setCurrentUserId(ADA)
    await end()
    expect([countOf('Larch'), countOf('Birch')]).toEqual([0, 4])
  },
)

test('what was asked on this computer beside a meeting belongs to its recording', async () => {
  const { db, desktop } = setUpStoredData()
  const { id } = await desktop.meeting.start()
  const ensureSession = { userId: ADA, modelUsed: 'model' }
  appendMessage(db, ADA, { sessionId: localChatIdOfMeeting(id), role: 'user', content: 'Who?', ensureSession })
  await desktop.saveQueue.insert({ id })
  await desktop.saveQueue.update(id, { transcript_id: 'local-staging:a' })
  expect(listSessionsForUser(db, ADA)).toMatchObject([{ source_transcript_id: 'local-staging:a' }])
})

test('the unfinished saves of the last day are listed with their length', async () => {
  const { db, desktop } = setUpStoredData()
  const { id, started_at } = await desktop.meeting.start()
  updateMeetingSession(db, id, { ended_at: started_at + 3500 })
  await desktop.saveQueue.insert({ id, title: 'Call', skip_enhance: 1, created_at: Date.now() - 1000 })
  await desktop.saveQueue.insert({ id: 'no-row' })
  await desktop.saveQueue.insert({ id: 'old', created_at: Date.now() - DAY })
  expect(await desktop.meeting.getRecoverySessions()).toMatchObject([
    { sessionId: 'no-row', title: 'Untitled Meeting', duration: 0, skipEnhance: false },
    { sessionId: id, title: 'Call', duration: 3.5, skipEnhance: true },
  ])
  setCurrentUserId(BEN)
  expect(await desktop.meeting.getRecoverySessions()).toEqual([])
})
