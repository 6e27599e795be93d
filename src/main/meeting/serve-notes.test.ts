/*
 * Drives notes, note pictures and meeting chat through the same calls a page makes, over a stored
 * database. The tests follow what one save leaves of another, how long a picture lives, and who
 * may reach a meeting. The signed-in user is shared state that several tests switch midway, so the
 * order of their steps matters.
 */
import { upsertLocalAudioPath } from '@main/database/local/audio-paths'
import { appendMessage } from '@main/database/local/chats'
import { getMeetingSession } from '@main/database/meetings/meeting-sessions'
import { selectValues } from '@main/database/statements'
import { deleteSyncRow } from '@main/database/sync/pending-sync'
import { setCurrentUserId } from '@main/session'
import { asStagingId } from '@shared/ids'
import { STORED_PICTURES } from '@shared/notes/pictures'
import { localChatIdOfMeeting } from '@shared/recordings/meeting-chat-id'
import { ADA, BEN } from '@test/fixtures/database'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { expect, test } from 'vitest'

test('each save keeps what the other kind stored, and reading creates nothing', async () => {
  const { db, desktop } = setUpStoredData()
  const { notes } = desktop
  expect(await notes.load('key')).toBeNull()
  expect(getMeetingSession(db, 'key')).toBeNull()

  // Typed text and write-up share one row. Each of the three saves here raises its version by one,
  // hence version 3 below.
  await notes.save('key', 'mine', '{"v":1}')
  await notes.saveEnhanced('key', 'enhanced', '[]', 'stand-up')
  expect(await notes.load('key')).toMatchObject({ raw_content: 'mine' })
  // An empty text is stored as such, while the line times that are left out keep their earlier
  // value.
  await notes.save('key', '')
  expect(await notes.load('key')).toMatchObject({
    raw_content: '',
    enhanced_content: 'enhanced',
    sections_json: '[]',
    line_times_json: '{"v":1}',
    template_id: 'stand-up',
    version: 3,
  })
  // A null template clears the stored one, unlike an argument that is left out.
  await notes.saveEnhanced('key', 'written without one', '[]', null, 'then')
  expect(await notes.load('key')).toMatchObject({ template_id: null, words_cut_at: 'then' })
  await notes.saveEnhanced('key', 'edited', '[]')
  expect(await notes.load('key')).toMatchObject({ words_cut_at: 'then' })
  // The array awaits its items in order, so the second deletion finds nothing left.
  expect([await notes.delete('key'), await notes.delete('key')]).toEqual([{ deleted: true }, { deleted: false }])
})

test('notes that are stored late do not bring back a recording that was deleted for good', async () => {
  const { db, desktop, shell, userDataDir } = setUpStoredData()
  const { notes, offline } = desktop
  const talk = asStagingId('talk')
  // Taken before there is any recording, so equal lists later show that the late save and picture
  // left no trace.
  const listed = async () => [await offline.queue.listAllForUser(), await offline.queue.listStrandedStaging()]
  const before = await listed()
  addLocalRecording(db, userDataDir, ADA, { clientStagingId: talk })
  await notes.save('local:talk', 'typed')
  expect(await offline.queue.deleteLocalRow(talk)).toMatchObject({ ok: true })
  // This resolves like any other save, though nothing is stored: a page with late notes is not
  // given an error.
  await notes.save('local:talk', 'typed late')
  const picture = { method: 'POST', headers: { 'Content-Type': 'image/png' }, body: 'pixels' }
  expect((await shell.pages.fetch(`${STORED_PICTURES}local:talk`, picture)).status).toBe(404)
  expect(await listed()).toEqual(before)

  // The same file is transcribed once more, and its text goes to the account while a page still knows its earlier id.
  const { audioPath } = addLocalRecording(db, userDataDir, ADA, { clientStagingId: talk })
  // The audio now belongs to transcript t1 and the queue row goes, yet the earlier key must accept
  // notes again.
  upsertLocalAudioPath(db, ADA, 't1', audioPath)
  deleteSyncRow(db, 'row-talk')
  await notes.save('local:talk', 'typed anew')
  expect(await notes.load('local:talk')).toMatchObject({ raw_content: 'typed anew' })
})

test('a picture is in the notes as soon as it is stored, and in full only where they outlive their meeting', async () => {
  const { db, desktop, shell } = setUpStoredData()
  const { meeting, notes, saveQueue } = desktop
  const { id } = await meeting.start({ title: 'Hers' })
  // Gives the address of the stored picture, or an empty text when the route answers 404 without a
  // body.
  const store = async (type: string, body: string) => {
    const request = { method: 'POST', headers: { 'Content-Type': type }, body }
    return (await shell.pages.fetch(STORED_PICTURES + id, request)).text()
  }
  await notes.save(id, 'typed')
  const board = await store('image/png', 'board')
  expect(await notes.load(id)).toMatchObject({ raw_content: `typed\n\n![](${board})` })
  // Sent as base64 text and added to the notes, but the next save does not name it. That makes it
  // the unused picture of this test.
  const removed = await store('image/png;base64', btoa('removed'))
  const written = `![](${board})\n\ntyped`
  await notes.save(id, written)
  // The meeting needs a row in the save queue, because the updates further down set its transcript
  // and media ids.
  await saveQueue.insert({ id, notes_markdown: written })

  const inFull = `![](data:image/png;base64,${btoa('board')})\n\ntyped`
  // The same text goes under two keys. The meeting's own notes keep the short address, while
  // local:talk is not yet tied to the meeting and gets the picture itself.
  for (const key of [id, 'local:talk']) await notes.saveEnhanced(key, written, '[]')
  expect(await notes.load(id)).toMatchObject({ raw_content: written, enhanced_content: written })
  expect(await notes.load('local:talk')).toMatchObject({ enhanced_content: inFull })
  expect(await notes.withPictures(written)).toBe(inFull)

  const fetchPicture = async (address: string) => (await shell.pages.fetch(address)).text()
  // The picture that was taken out can still be fetched, as the meeting has no media id yet.
  expect([await fetchPicture(board), await fetchPicture(removed)]).toEqual(['board', 'removed'])
  expect(await fetchPicture(`${board}?as=text`)).toBe(`data:image/png;base64,${btoa('board')}`)
  // From now on the recording and its copy in the cloud are deleted together with the meeting, which names one of them.
  upsertLocalAudioPath(db, ADA, 'in-the-cloud', '/offline-staging/talk.wav')
  // The audio path links in-the-cloud to the file of talk, so whichever of the two the meeting
  // names, both keys keep the address. The key another has no such link and gets the picture in
  // full.
  for (const transcriptId of ['local-staging:talk', 'in-the-cloud']) {
    await saveQueue.update(id, { transcript_id: transcriptId, media_id: 'media' })
    const keys = ['local:talk', 'in-the-cloud', 'another']
    for (const key of keys) await notes.saveEnhanced(key, written, '[]')
    const texts = keys.map(async (key) => (await notes.load(key))?.enhanced_content)
    expect(await Promise.all(texts)).toEqual([written, written, inFull])
  }
  // The update with a media id deleted the picture that the notes no longer name.
  expect([await fetchPicture(board), await fetchPicture(removed)]).toEqual(['board', ''])
  setCurrentUserId(BEN)
  // For another user both reading and storing end in a 404, which shows here as an empty text.
  expect([await fetchPicture(board), await store('image/png', 'his')]).toEqual(['', ''])
  setCurrentUserId(ADA)
  await meeting.discard(id)
  expect(selectValues(db, 'SELECT id FROM meeting_note_pictures')).toEqual([])
})

test('lists the meetings with typed notes among the first 500 plain keys', async () => {
  const { notes } = setUpStoredData().desktop
  // A line break alone counts as typed notes, but spaces alone do not.
  const stored = { typed: 'x', breaks: '\n', spaces: '  ', 'local-staging:a': 'x', late: 'x' }
  for (const [key, text] of Object.entries(stored)) await notes.save(key, text)
  await notes.saveEnhanced('enhanced', 'x', '[]')
  // The key with a colon and the number 7 drop out first. Four plain keys remain ahead of the
  // filler, so 496 of its 500 entries fill the limit and late falls outside it.
  const keys = ['typed', 'breaks', 'spaces', 'local-staging:a', 'enhanced', 7, ...Array(500).fill('none'), 'late']
  expect((await notes.listSessionsWithContent(keys)).toSorted()).toEqual(['breaks', 'typed'])
  // An argument that is no array counts as an empty list and does not fail the call.
  expect(await notes.listSessionsWithContent('typed' as never)).toEqual([])
})

test('the chat keeps its order, replaces a message by its id, and deletes only in its own meeting', async () => {
  const { db, desktop } = setUpStoredData()
  const { meetingChat } = desktop
  const contents = async (key: string) => (await meetingChat.loadMessages(key)).map(({ content }) => content)
  // The id z is saved before a, so the expected order can only come from the time of saving, not
  // from the ids.
  await meetingChat.saveMessage('one', 'z', 'user', 'Why?')
  await meetingChat.saveMessage('one', 'a', 'assistant', 'Bec')
  await meetingChat.saveMessage('one', 'a', 'assistant', 'Because')
  await meetingChat.saveMessage('two', 'b', 'user', 'When?')
  // Message z is in meeting one, so deleting it by way of two must leave it there.
  await meetingChat.deleteMessage('two', 'z')
  expect(await contents('one')).toEqual(['Why?', 'Because'])

  const ensureSession = { userId: ADA, modelUsed: 'model' }
  const copy = (key: string, id: string) =>
    appendMessage(db, ADA, { id, sessionId: localChatIdOfMeeting(key), role: 'user', content: id, ensureSession })
  // Each message also gets a copy in the local chat of its meeting. Deleting or clearing has to
  // take the copies along, which leaves only a.
  for (const id of ['z', 'a']) copy('one', id)
  copy('two', 'b')
  await meetingChat.deleteMessage('one', 'z')
  await meetingChat.clearMessages('two')
  expect([await contents('one'), await contents('two')]).toEqual([['Because'], []])
  expect(selectValues(db, 'SELECT id FROM local_chat_messages')).toEqual(['a'])
})

test("notes are still saved when the session has run out, and are out of another account's reach", async () => {
  const { meeting, notes, meetingChat } = setUpStoredData().desktop
  const { id } = await meeting.start({ title: 'Hers' })
  setCurrentUserId(null)
  await notes.save(id, 'secret')

  setCurrentUserId(BEN)
  // All four calls start while the other account is signed in, and allSettled waits for each, so
  // one refusal does not hide the outcome of the rest.
  const attempts = [notes.load(id), notes.save(id, ''), notes.delete(id), meetingChat.loadMessages(id)]
  expect((await Promise.allSettled(attempts)).filter(({ status }) => status === 'fulfilled')).toEqual([])
  // The list leaves a foreign meeting out, where the calls above reject.
  expect(await notes.listSessionsWithContent([id])).toEqual([])
  setCurrentUserId(ADA)
  // Also shows that the empty text saved by the other account did not replace the notes.
  expect(await notes.load(id)).toMatchObject({ raw_content: 'secret' })
})
