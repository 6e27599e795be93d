/*
 * Covers the rules behind what the reader shows, and the changes a person makes there. The first
 * tests call pure functions; the later ones run renames, line changes and a deletion against a
 * fake desktop and the shared query client. Those put their data into the cache before the change
 * begins, then look at both the calls that reached the desktop and what the cache holds. They
 * clear the client when finished, because cached data would otherwise reach the next test.
 */
import { offlineQueue } from '@bridge/namespaces/offline/queue'
import type { RecordingDetail } from '@renderer/lib/library/local-detail'
import { recordingStart } from '@renderer/lib/library/recording-start'
import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import type { ActionItem, CloudChapter, TranscriptSpeaker } from '@shared/cloud/transcripts'
import { deferred } from '@shared/deferred'
import { asStagingId } from '@shared/ids'
import { readChapters } from '@shared/recordings/chapters'
import { sourceGroupOf } from '@shared/recordings/source'
import { refusal } from '@shared/results'
import { splitNoteFields, withNoteFields } from '@shared/summary/shown/note-fields'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { openRecording } from '@test/pages/reader-page'
import { type Action, type ToastT, toast } from 'sonner'
import { expect, onTestFinished, test } from 'vitest'
import { actionItemOwner, withItemDone, withItemEdited } from './action-items'
import { changeLineSpeaker } from './change-line-speaker'
import { activeChapter } from './chapters'
import type { OpenRecording } from './open-recording'
import { renameRecording, trashRecording } from './recording-actions'
import { renameSpeaker } from './rename-speaker'

test('the chapters of a model go before those of the recognizer, whatever their unit', () => {
  // Out of order and in milliseconds: 400_000 has to come out as 400 seconds, after the chapter
  // that starts at 0. The last one ends before it starts and is dropped.
  const chaptersLlm: CloudChapter[] = [
    { start: 400_000, end: 1_085_000, headline: 'Two' },
    { start: 0, end: 400_000, headline: 'One' },
    { start: 9, end: 3, headline: 'Backwards' },
  ]
  const chapters = [{ start: 5, end: 9, headline: '', gist: ' Greeting ' }]
  const read = readChapters({ chaptersLlm, chapters }, 3739)
  expect(read).toEqual([
    { start: 0, end: 400, title: 'One' },
    { start: 400, end: 1085, title: 'Two' },
  ])
  // At 2000 seconds the last chapter, which ended at 1085, still counts as the active one. With no
  // chapters the answer is -1, which is no valid index.
  expect([10, 450, 2000].map((time) => activeChapter(read, time))).toEqual([0, 1, 1])
  expect(activeChapter([], 10)).toBe(-1)
  // An empty list from the model does not hide the recognizer's chapters. Their times are seconds
  // already and stay 5 and 9, and the trimmed gist stands in for the empty headline.
  expect(readChapters({ chaptersLlm: [], chapters }, 60)).toEqual([{ start: 5, end: 9, title: 'Greeting' }])
})

test('a meeting began its length before it was saved, an upload is dated by its arrival', () => {
  // 3739 seconds are 1:02:19, so a meeting saved at 19:08:19 began at 18:06:00. An upload and an
  // unknown source keep the moment of saving.
  const start = (source: string | null) => recordingStart('2026-02-03T19:08:19Z', 3739, sourceGroupOf(source))
  expect(start('extension')?.toISOString()).toBe('2026-02-03T18:06:00.000Z')
  expect(start('offline-local')).toEqual(start('meeting'))
  expect([start('social_media'), start(null)]).toEqual(Array(2).fill(new Date('2026-02-03T19:08:19Z')))
  expect(recordingStart('soon', 60, 'meeting')).toBeNull()
})

test('what a model wrote calls the speakers as they are called by now, here and in the account', () => {
  // Only voice A has a name, so "Speaker B" must survive in the same sentence that turns "Speaker
  // A" into Ann.
  const [chapter, text] = [{ start: 0, end: 9, headline: 'Start' }, 'Speaker A calls Speaker B.']
  const local = { stagingId: asStagingId('a'), chapters: [{ ...chapter, summary: text }] } as RecordingDetail['local']
  const { detail } = openRecording({
    speakers: [{ id: 'A', label: '0:A', displayName: 'Ann' }],
    ...{ oneLinerSummary: text, summaryMarkdown: text, sentimentMarkdown: text },
    ...{ chaptersLlm: [{ ...chapter, gist: text }], local },
    actionItems: [{ key: 'a', action: text, owner: 'Speaker A', due: null, done: false }],
  })
  const { oneLinerSummary, summaryMarkdown, sentimentMarkdown, chaptersLlm, actionItems } = detail
  // Five places from the account's detail; the sixth, the local chapter's summary, is added below.
  const shown = [oneLinerSummary, summaryMarkdown, sentimentMarkdown, chaptersLlm?.[0]?.gist, actionItems[0]?.action]
  expect([...shown, detail.local?.chapters[0]?.summary]).toEqual(Array(6).fill('Ann calls Speaker B.'))
})

test('an owner that is a voice is shown by name only when nobody else can be meant', () => {
  const voice = (label: string, displayName: string | null): TranscriptSpeaker => ({ id: label, label, displayName })
  // A is one named voice, even with the prefix in its label. B and E each stand for two voices,
  // and for E one of them has no name, which still leaves a doubt. The name of D is only its label
  // again.
  const speakers = [
    voice('0:A', 'Priya'),
    voice('B', 'Tomás'),
    voice('1:B', 'Aiko'),
    voice('D', 'Speaker D'),
    voice('E', 'Robin'),
    voice('1:E', null),
  ]
  // Three spellings of A lead to Priya. An ambiguous or unknown voice stays as it was written, a
  // person's name is only trimmed, and null becomes an empty string.
  const owners = ['Speaker A', 'speaker_a', 'A', 'Speaker B', 'D', 'Speaker E', 'Speaker F', ' Ann ', null]
  expect(owners.map((owner) => actionItemOwner(owner, speakers))).toEqual([
    ...['Priya', 'Priya', 'Priya', 'Speaker B', 'D', 'Speaker E', 'Speaker F', 'Ann', ''],
  ])
  expect(actionItemOwner('Speaker A', undefined)).toBe('Speaker A')
})

test('a change of an item leaves the others, and the detail when there is nothing to change', () => {
  const item = (key: string): ActionItem => ({ key, action: 'Call', owner: null, due: null, done: false })
  const detail = { actionItems: [item('a'), item('b')], title: 'Budget' }
  expect(withItemDone(detail, 'b', true)).toEqual({ ...detail, actionItems: [item('a'), { ...item('b'), done: true }] })
  // The same object, not a copy: setting what is already set, or editing a key that is not there,
  // must not look like a change.
  expect(withItemDone(detail, 'b', false)).toBe(detail)
  expect(withItemEdited(detail, 'c', { owner: 'Ann', due: '' })).toBe(detail)
})

test.each([
  ['One-liner Summary', 'Suggested Transcript Name', 'Summary'],
  ['Zusammenfassung in einem Satz', 'Vorgeschlagener Titel', 'Zusammenfassung'],
])('notes under "%s" give up their recap and their title', (recap, title, summary) => {
  // The markup varies on purpose: bullets of both kinds, the colon inside and outside the bold
  // text, closing hashes, a rule and curly quotes. None of it may remain in the extracted values.
  const notes = [
    `# ${recap}`,
    '- **One-liner:** The launch moves.',
    '',
    `## ${title}: ##`,
    '---',
    '* **Name**: “Launch plan”',
    `# ${summary}`,
    'March.',
  ].join('\n')
  expect(splitNoteFields(notes)).toEqual({
    body: `# ${summary}\nMarch.`,
    suggestedTitle: 'Launch plan',
    oneLiner: 'The launch moves.',
  })
  // A title the detail already has wins over the one in the notes, while the missing recap is
  // filled from them. Both sections leave the summary either way.
  const detail = { summaryMarkdown: notes, suggestedTranscriptName: 'Its own', oneLinerSummary: null }
  expect(withNoteFields(detail)).toEqual({
    summaryMarkdown: `# ${summary}\nMarch.`,
    suggestedTranscriptName: 'Its own',
    oneLinerSummary: 'The launch moves.',
  })
  // Without a heading that is recognised, the text must come back unchanged, its own first heading
  // included.
  expect(splitNoteFields('# My notes\nText')).toEqual({
    body: '# My notes\nText',
    suggestedTitle: null,
    oneLiner: null,
  })
})

test('lines that were given to a person by name follow when the person gets another, and come back with Undo', async () => {
  // With a second argument the line carries a typed name in place of its voice's label, and the
  // override marks it as typed.
  const line = (speaker: string, typed?: string) => {
    return { start: 0, end: 900, text: 'Yes.', speaker: typed ?? speaker, ...(typed && { speakerOverride: typed }) }
  }
  const voice = { id: 'A', label: 'A', displayName: 'Anna' }
  // Anna is there twice: as the name of voice A, and as a typed name on the second and fourth
  // lines, which belong to voice B. The line given to Ben lies between them and must never change.
  const recording = openRecording({
    segments: [line('A'), line('B', 'Anna'), line('B', 'Ben'), line('B', 'Anna')],
    speakers: [voice, { id: 'Anna', label: 'Anna', displayName: 'Anna' }],
  })
  const queryKey = queryKeys.transcript(recording.id)
  queryClient.setQueryData(queryKey, recording.detail)
  onTestFinished(() => queryClient.clear())
  fakeDesktop.handle(offlineQueue.setSpeakerName, () => ({ ok: true as const, speakerNames: {} }))
  fakeDesktop.handle(offlineQueue.setSegmentSpeaker, () => ({ ok: true as const }))
  const speakers = () => queryClient.getQueryData<RecordingDetail>(queryKey)?.segments.map(({ speaker }) => speaker)

  await renameSpeaker(recording, voice, 'Anna Smith')
  // The first line still says A, because it refers to the voice by label and the new name is kept
  // with the speaker. Only the typed lines have to be rewritten.
  expect(speakers()).toEqual(['A', 'Anna Smith', 'Ben', 'Anna Smith'])
  // Undo is reached the way a person would reach it, through the latest toast. Its handler gives
  // the test nothing to wait for, so the cache is polled.
  const undo = (toast.getHistory().at(-1) as ToastT).action as Action
  undo.onClick({} as Parameters<Action['onClick']>[0])
  await expect.poll(speakers).toEqual(['A', 'Anna', 'Ben', 'Anna'])
  expect(fakeDesktop.callsOf(offlineQueue.setSpeakerName)).toEqual([
    ['a', 'A', 'Anna Smith'],
    ['a', 'A', 'Anna'],
  ])
  // One request for each direction covers both typed lines: it starts at index 1 and extends to
  // later lines of the same speaker, passing over Ben.
  expect(fakeDesktop.callsOf(offlineQueue.setSegmentSpeaker)).toMatchObject([
    [{ from: 1, change: { name: 'Anna Smith' }, laterSameSpeaker: true }],
    [{ from: 1, change: { name: 'Anna' }, laterSameSpeaker: true }],
  ])
})

test.each<[string, (recording: OpenRecording) => Promise<unknown>]>([
  ['a new name', (recording) => renameRecording(recording, 'Ida')],
  ['a deletion', trashRecording],
])('the collection of a recording hears of %s', async (_, change) => {
  onTestFinished(() => queryClient.clear())
  fakeDesktop.handle(offlineQueue.renameLocalRow, () => ({ ok: true as const, title: 'Ida' }))
  fakeDesktop.handle(offlineQueue.trashLocalRow, (clientStagingId) => ({
    ok: true as const,
    clientStagingId,
    trashedAt: 1,
  }))
  // The key lies under that of the collections, so invalidating the common prefix has to reach it.
  // Nothing observes the query, so no new read clears the mark before it is checked.
  const pageOfCollection = [...queryKeys.collections, 'collection', 'a']
  queryClient.setQueryData(pageOfCollection, {})
  await change(openRecording())
  expect(queryClient.getQueryState(pageOfCollection)?.isInvalidated).toBe(true)
})

test('a new speaker is only given to the lines that the person saw, whatever has taken their place', async () => {
  fakeDesktop.handle(offlineQueue.setSegmentSpeaker, () => refusal('LINES_CHANGED', 'read again'))
  onTestFinished(() => queryClient.clear())
  const recording = openRecording()
  // The cache already holds a later reading with other text at the same position, while the
  // recording passed below still has the lines the person saw.
  const segments = [{ start: 0, end: 900, text: 'Heard again.', speaker: 'B' }]
  queryClient.setQueryData(queryKeys.transcript(recording.id), { ...recording.detail, segments })
  await changeLineSpeaker(recording, { from: 0, through: 1, change: { kind: 'name', name: 'Ida' } })
  // The request must describe the first and last line as seen, "At 0." and "At 5.", not as cached
  // now. That lets the desktop refuse, and after the refusal the newer lines are still in the
  // cache.
  const check = { first: { start: 0, text: 'At 0.' }, last: { start: 5, text: 'At 5.' } }
  expect(fakeDesktop.callsOf(offlineQueue.setSegmentSpeaker)).toMatchObject([[{ check }]])
  expect(queryClient.getQueryData(queryKeys.transcript(recording.id))).toMatchObject({ segments })
})

test('no line is given to the voice that has got the picked label since', async () => {
  onTestFinished(() => queryClient.clear())
  const recording = openRecording()
  // Every cached line has moved to B since the page was drawn, so the label A that was picked no
  // longer proves which voice was meant.
  const segments = recording.detail.segments.map((line) => ({ ...line, speaker: 'B' }))
  queryClient.setQueryData(queryKeys.transcript(recording.id), { ...recording.detail, segments })
  await changeLineSpeaker(recording, { from: 0, through: 0, change: { kind: 'speaker', label: 'A', name: 'Ida' } })
  // The change has to stop before it reaches the desktop, which is why no handler is set, and the
  // cached lines keep their speaker.
  expect(fakeDesktop.callsOf(offlineQueue.setSegmentSpeaker)).toEqual([])
  expect(queryClient.getQueryData(queryKeys.transcript(recording.id))).toMatchObject({ segments })
})

test.each<[string, (recording: OpenRecording) => Promise<unknown>, (detail?: RecordingDetail) => unknown]>([
  [
    'a speaker',
    (recording) => renameSpeaker(recording, { id: 'A', label: 'A', displayName: null }, 'Ida'),
    (detail) => detail?.speakers[0]?.displayName,
  ],
  [
    'one line',
    (recording) => changeLineSpeaker(recording, { from: 0, through: 0, change: { kind: 'name', name: 'Ida' } }),
    (detail) => detail?.segments[0]?.speaker,
  ],
  ['the recording', (recording) => renameRecording(recording, 'Ida'), (detail) => detail?.fileName],
])('a new name of %s stays on screen when an older read arrives before it is saved', async (_, rename, readName) => {
  // The replies hang on this promise, so the save stays under way until the test lets it finish.
  const { promise: saved, resolve: save } = deferred()
  fakeDesktop.handle(offlineQueue.setSpeakerName, () => saved.then(() => ({ ok: true, speakerNames: {} })))
  fakeDesktop.handle(offlineQueue.setSegmentSpeaker, () => saved.then(() => ({ ok: true, changed: 1 })))
  fakeDesktop.handle(offlineQueue.renameLocalRow, () => saved.then(() => ({ ok: true, title: 'Ida' })))
  onTestFinished(() => queryClient.clear())
  const recording = openRecording()
  const queryKey = queryKeys.transcript(recording.id)
  queryClient.setQueryData(queryKey, recording.detail)
  const { promise: olderRead, resolve: answer } = deferred<RecordingDetail>()
  // A stale time of 0 forces a read although the cache has data. It begins before the rename, so
  // its answer cannot know the new name.
  const reading = queryClient.fetchQuery({ queryKey, queryFn: () => olderRead, staleTime: 0 })

  const renaming = rename(recording)
  // The answer still has the old name and arrives while the save is open; written to the cache as
  // it is, it would undo what the person sees.
  answer({ ...recording.detail })
  await reading
  expect(readName(queryClient.getQueryData(queryKey))).toBe('Ida')
  // Checked before this point, the name can only come from the change made ahead of the reply.
  // Without this call the rename would never settle.
  save()
  await renaming
})
