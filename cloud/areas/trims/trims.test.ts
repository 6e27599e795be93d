/*
 * Trims recordings in a test cloud and compares what the owner, an invited account and a visitor
 * with a link can read afterwards. The owner keeps everything that was written about the
 * recording. The others lose a summary, chapter or note as soon as a trim takes away spoken words
 * it may rest on, and get it back by an undo or when it is written anew from what is left. New
 * writing proves itself with the trimmedAt of the current trim, which a test takes from the reply
 * to that trim. The exact bounds of a cut line are checked on cutText alone, without a cloud.
 */
import { cutText } from '@cloud/areas/transcripts/cut-text'
import type { LocalRecordingUpload, RecoveredRecording } from '@shared/cloud/local-recordings'
import type { TranscriptNotes } from '@shared/cloud/meetings'
import type { SearchReply } from '@shared/cloud/search'
import type { LinkReply } from '@shared/cloud/sharing'
import type { TranscriptReply, TranscriptsPage } from '@shared/cloud/transcripts'
import type { CloudTrimOptions, TrimmedTranscript } from '@shared/cloud/trims'
import { asStagingId } from '@shared/ids'
import { effectiveSegmentSpeaker } from '@shared/speakers/segment-speakers'
import { startTestCloud } from '@test/fixtures/cloud'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { writeModelsSource } from '@test/fixtures/models-source'
import { expect, test } from 'vitest'

/** One word a second. */
const spoken = (text: string, start: number, speaker = 'A') => {
  const words = text
    .split(' ')
    .map((text, at) => ({ text, start: (start + at) * 1000, end: (start + at) * 1000 + 900 }))
  // Ends with the last word: two words from 40 s on end at 42000 - 100 = 41900 ms. The 100 ms
  // after each word are silence.
  return { text, speaker, start: start * 1000, end: (start + words.length) * 1000 - 100, words }
}

async function setUp() {
  const cloud = await startTestCloud()
  const [mara, jonas] = await cloud.createTwoAccounts()
  // The tests choose their cuts by these times. The second sentence begins with the word at 3 s,
  // Thanks and Jon are at 10 and 11 s, and the last word ends at 41.9 s. From there to 60 s there
  // is silence, which a trim may take without losing a word.
  const segments = [spoken('Is this on? Well, Jon, welcome', 0), spoken('Thanks Jon', 10, 'B'), spoken('Bye Jon', 40)]
  const [{ id = '', mediaId = '' } = {}] = seedTranscripts(cloud, mara, [{ durationSec: 60, segments }])
  const path = `/transcripts/${id}`
  const read = async () => (await cloud.call<TranscriptReply>(mara, 'GET', path)).body.transcript
  const trim = (startSec: number, endSec: number, account = mara) =>
    cloud.call<TrimmedTranscript>(account, 'POST', `${path}/trim`, { startSec, endSec })
  return { cloud, mara, jonas, id, path, mediaId, segments, read, trim }
}

test('a trim leaves out the words outside, and its undo brings back every one, with the corrections made meanwhile', async () => {
  const { cloud, mara, path, mediaId, segments, read, trim } = await setUp()
  expect((await cloud.call<CloudTrimOptions>(mara, 'GET', `${path}/trim`)).body).toEqual({
    durationSec: 60,
    lastSpeechSec: 41.9,
    trim: null,
    blocked: null,
  })
  const whole = await read()
  // Drops the first three words and the whole last line. The duration stays that of the whole
  // recording, as the media is not cut.
  expect((await trim(3, 20)).body).toMatchObject({ success: true, trim: { startSec: 3, endSec: 20, durationSec: 60 } })
  expect(await read()).toMatchObject({ fullText: 'Well, Jon, welcome Thanks Jon', duration: 60, trim: { endSec: 20 } })

  // Made while the last line is cut off, so it reaches only the two lines that are shown. After
  // the undo that line still says Jon.
  const correction = { find: 'Jon', replace: 'John', addToDictionary: false }
  await cloud.call(mara, 'POST', `${path}/text/replace`, correction)
  expect((await read()).fullText).toBe('Well, John, welcome Thanks John')
  // Another version of the text can't be chosen as long as a trim is in place.
  const version = await cloud.call(mara, 'POST', `/media/${mediaId}/transcript-version`, { to: 'latest' })
  expect(version).toMatchObject({ status: 409, body: { code: 'TRIMMED' } })

  const listed = await cloud.call<TranscriptsPage>(mara, 'GET', '/transcripts')
  // The list has both lengths, and 20 - 3 = 17 s are kept.
  expect(listed.body.transcripts).toMatchObject([{ duration: 60, keptDuration: 17 }])
  // A second trim counts in the same times, and may bring words back.
  await trim(10, 50)
  expect((await read()).fullText).toBe('Thanks John Bye Jon')
  expect((await cloud.call(mara, 'DELETE', `${path}/trim`)).body).toMatchObject({ success: true, editsKept: true })
  const restored = await read()
  expect(restored.fullText).toBe('Is this on? Well, John, welcome Thanks John Bye Jon')
  // The first line was cut at 3 s and corrected in that state, and still gets back its old
  // beginning and end.
  expect(restored.segments.map(({ start, end }) => [start, end])).toEqual(
    segments.map(({ start, end }) => [start, end]),
  )
  expect(restored.words).toHaveLength(whole.words.length)
  expect(restored.trim).toBeNull()
})

test('a line that a cut goes through can be given to somebody else, without the words that were cut off', async () => {
  const { cloud, mara, path, read, trim } = await setUp()
  // Cuts through two lines: the first loses the words before 3 s, the second keeps Thanks and
  // loses Jon, which begins at 11 s.
  await trim(3, 11)
  // Gives away one line at a time. Each request repeats the start and the text that the reader saw
  // as a check, and these may be collected once before the loop because a new speaker changes
  // neither.
  const giveTo = async (change: object) => {
    const lines = (await read()).segments.map(({ start, text }) => ({ start: start / 1000, text }))
    for (const [at, line] of lines.entries()) {
      const request = { from: at, through: at, change, check: { first: line, last: line } }
      expect((await cloud.call(mara, 'POST', `${path}/segments/speaker`, request)).status).toBe(200)
    }
  }
  const spoken = async () => (await read()).segments.map((line) => `${effectiveSegmentSpeaker(line)}: ${line.text}`)
  await giveTo({ kind: 'name', name: 'Cleo' })
  expect(await spoken()).toEqual(['Cleo: Well, Jon, welcome', 'Cleo: Thanks'])
  // A change of speaker takes the place of the name given before, and the line then goes by the
  // label and not by Carl.
  await giveTo({ kind: 'speaker', label: 'C', name: 'Carl' })
  expect(await spoken()).toEqual(['C: Well, Jon, welcome', 'C: Thanks'])
  await cloud.call(mara, 'DELETE', `${path}/trim`)
  // Three lines have become five. A cut line is split where the trim went through, so the words
  // that were hidden keep their old speaker when they come back.
  expect(await spoken()).toEqual(['A: Is this on?', 'C: Well, Jon, welcome', 'C: Thanks', 'B: Jon', 'A: Bye Jon'])
})

test('in the notes, those who share the recording read nothing of what was cut off', async () => {
  const { cloud, mara, jonas, path, trim } = await setUp()
  // The first line quotes what is said at 41 s, the second has no time. This makes it possible to
  // see that only the quote is taken out.
  const notes = { contentMarkdown: '[~00:41] Jon: “Bye Jon”\n\nmy own line', enhancedContent: 'They say bye.' }
  await cloud.call(mara, 'PUT', `${path}/notes`, notes)
  await cloud.call(mara, 'POST', `${path}/sharing/invite`, { emails: [jonas.email] })
  const readNotes = async (account: typeof mara) =>
    (await cloud.call<{ notes: TranscriptNotes }>(account, 'GET', `${path}/notes`)).body.notes
  // Nothing is said after that.
  await trim(0, 50)
  expect(await readNotes(jonas)).toMatchObject(notes)
  const { trimmedAt } = (await trim(0, 20)).body.trim
  // The trim now takes the last line, so its quote is gone. The enhanced text can't be split by
  // time and is withheld as a whole.
  expect(await readNotes(jonas)).toMatchObject({ contentMarkdown: 'my own line', enhancedContent: null })
  expect(await readNotes(mara)).toMatchObject(notes)
  // A small edit of the old text, without trimmedAt, doesn't make it a new one. This holds for
  // both ways of saving notes.
  const edited = { enhancedContent: 'They say bye!' }
  await cloud.call(mara, 'PUT', `${path}/notes`, edited)
  await cloud.call(mara, 'PUT', `${path}/notes/save-with-claims`, { ...edited, claimedRangeIds: [] })
  expect(await readNotes(jonas)).toMatchObject({ enhancedContent: null })
  // A model that began before the trim has read the whole recording.
  await cloud.call(mara, 'PUT', `${path}/notes`, { enhancedContent: 'They said bye.', trimmedAt: null })
  expect(await readNotes(jonas)).toMatchObject({ enhancedContent: null })
  // The time of the current trim shows that the writer knew the shortened text, so the others may
  // read it.
  await cloud.call(mara, 'PUT', `${path}/notes`, { enhancedContent: 'They say hello.', trimmedAt })
  expect(await readNotes(jonas)).toMatchObject({ enhancedContent: 'They say hello.' })
})

test('a summary from before a trim that cut off words is for the owner alone', async () => {
  const { cloud, mara, jonas, id, path, trim } = await setUp()
  await cloud.call(mara, 'POST', `${path}/sharing/invite`, { emails: [jonas.email] })
  const link = { enabled: true, requireAuth: false }
  const { link_url } = (await cloud.call<LinkReply>(mara, 'POST', `${path}/sharing/link`, link)).body
  // Puts the same text into the summary, the title, the topic, the one-liner and the action item.
  // Then a search for that text finds it whichever of the fields still gives it away.
  const summarise = (text: string, trimmedAt?: string) => {
    const actionItems = [{ key: 'a', action: text, owner: null, due: null, done: false }]
    const extras = { oneLinerSummary: text, suggestedTranscriptName: text, topicLabels: [text], actionItems }
    return cloud.call(mara, 'PATCH', `/local-transcripts/${id}`, { summaryMarkdown: text, extras, trimmedAt })
  }
  const find = async (account: typeof mara, query: string) =>
    (await cloud.call<SearchReply>(account, 'GET', `/search?q=${encodeURIComponent(query)}`)).body.recordings
  // Names everyone whose reply has the text in it anywhere. The search is counted by its hits, as
  // a recording that is found need not repeat the words: each hit stands for the text.
  const whoReads = async (text: string) => {
    const replies = {
      owner: await cloud.call(mara, 'GET', path),
      recipient: await cloud.call(jonas, 'GET', path),
      recipientsList: await cloud.call(jonas, 'GET', '/transcripts'),
      recipientsSearch: (await find(jonas, text)).map(() => text),
      link: await (await fetch(link_url ?? '')).text(),
    }
    return Object.entries(replies).flatMap(([who, reply]) => (JSON.stringify(reply).includes(text) ? who : []))
  }
  const everybody = ['owner', 'recipient', 'recipientsList', 'recipientsSearch', 'link']
  await summarise('They part.')
  await trim(0, 50)
  // The trim took only silence, so the summary still tells nothing that was cut off.
  expect(await whoReads('They part.')).toEqual(everybody)
  await trim(0, 20)
  expect(await whoReads('They part.')).toEqual(['owner'])
  // The recording itself stays in both searches. The owner finds it by the withheld summary, the
  // recipient by a word that is still in the text.
  expect([await find(mara, 'part'), await find(jonas, 'thanks')]).toEqual([[expect.anything()], [expect.anything()]])
  await cloud.call(mara, 'DELETE', `${path}/trim`)
  // The undo gives the old summary back to everybody without its being written again.
  expect(await whoReads('They part.')).toEqual(everybody)
  const { trimmedAt } = (await trim(0, 20)).body.trim
  // A model that began before the trim has read the whole recording.
  await summarise('They have met.')
  expect(await whoReads('They have met.')).toEqual(['owner'])
  await summarise('They meet.', trimmedAt)
  expect(await whoReads('They meet.')).toEqual(everybody)
})

/**
 * A recording as a computer sends it, made only on the basis of its whole length. Each test adds
 * the segments and, where it needs them, further fields.
 */
const UPLOAD: Omit<LocalRecordingUpload, 'segments'> = {
  clientStagingId: asStagingId('a'),
  sourceType: 'upload',
  language: 'en',
  durationSeconds: 60,
  speechModel: 'whisper-small',
  syncScope: 'text',
  attendeeNames: [],
  topicLabels: [],
  oneLinerSummary: null,
  summaryMarkdown: 'They part.',
  suggestedTranscriptName: null,
  actionItems: [],
}

test('a summary of the whole recording that its computer sends again after a trim is for the owner alone', async () => {
  const { cloud, mara, jonas, segments } = await setUp()
  const upload = { ...UPLOAD, segments }
  const send = () => cloud.call<RecoveredRecording>(mara, 'POST', '/transcripts/recover-offline', upload)
  const { transcriptId: id } = (await send()).body
  await cloud.call(mara, 'POST', `/transcripts/${id}/sharing/invite`, { emails: [jonas.email] })
  const range = { startSec: 0, endSec: 20 }
  const { trimmedAt } = (await cloud.call<TrimmedTranscript>(mara, 'POST', `/transcripts/${id}/trim`, range)).body.trim
  // Written with the time of the trim, so the recipient may read it. This is the state that the
  // second upload below must not turn into a leak.
  await cloud.call(mara, 'PATCH', `/local-transcripts/${id}`, { summaryMarkdown: 'They meet.', trimmedAt })
  const summaryFor = async (account: typeof mara) =>
    (await cloud.call<TranscriptReply>(account, 'GET', `/transcripts/${id}`)).body.transcript.summaryMarkdown
  expect(await summaryFor(jonas)).toBe('They meet.')
  // The same upload reaches the same recording again and puts back its summary of the whole. The
  // owner reads it, while the recipient now gets none, not even the one before.
  await send()
  expect([await summaryFor(mara), await summaryFor(jonas)]).toEqual(['They part.', null])
})

test('what a computer had written before it cut words off is for the owner alone, until it is written anew', async () => {
  const { cloud, mara, jonas, segments } = await setUp()
  // Here the cut was made on the computer, and the account has no trim to compare with. The upload
  // has to say for itself that its summary is older than the cut, as the chapters and notes do
  // below with isUncut.
  const upload = { ...UPLOAD, segments, hasUncutSummary: true }
  const { transcriptId: id } = (
    await cloud.call<RecoveredRecording>(mara, 'POST', '/transcripts/recover-offline', upload)
  ).body
  const path = `/transcripts/${id}`
  const chapter = { start: 0, end: 60, headline: 'They part.', summary: '' }
  await cloud.call(mara, 'POST', `${path}/chapters`, { chapters: [{ ...chapter, isUncut: true }] })
  await cloud.call(mara, 'PUT', `${path}/notes`, { enhancedContent: 'They part.', isUncut: true })
  await cloud.call(mara, 'POST', `${path}/sharing/invite`, { emails: [jonas.email] })
  const read = async (account: typeof mara) => {
    const { transcript } = (await cloud.call<TranscriptReply>(account, 'GET', path)).body
    const { notes } = (await cloud.call<{ notes: TranscriptNotes }>(account, 'GET', `${path}/notes`)).body
    return [transcript.summaryMarkdown, transcript.chaptersLlm?.[0]?.headline, notes.enhancedContent]
  }
  const texts = ['They part.', 'They part.', 'They part.']
  const nothing = [null, undefined, null]
  // The recipient reads none of the three although no trim is stored in the account.
  expect([await read(mara), await read(jonas)]).toEqual([texts, nothing])
  // The undo of a trim in the account brings back nothing that never came there.
  await cloud.call(mara, 'POST', `${path}/trim`, { startSec: 0, endSec: 50 })
  await cloud.call(mara, 'DELETE', `${path}/trim`)
  // Changes one character and says nothing of when it was written, so the note keeps its mark.
  await cloud.call(mara, 'PUT', `${path}/notes`, { enhancedContent: 'They part!' })
  expect(await read(jonas)).toEqual(nothing)

  await cloud.call(mara, 'PATCH', `/local-transcripts/${id}`, { summaryMarkdown: 'They meet.' })
  await cloud.call(mara, 'POST', `${path}/chapters`, { chapters: [{ ...chapter, headline: 'They meet.' }] })
  // There is no trim in the account, so null is the current state here and marks the note as new.
  // In the test of shared notes the same null came after a trim and was out of date.
  await cloud.call(mara, 'PUT', `${path}/notes`, { enhancedContent: 'They meet.', trimmedAt: null })
  expect(await read(jonas)).toEqual(['They meet.', 'They meet.', 'They meet.'])
})

test('chapters that lose words to a trim are for the owner alone, and what is written after it is for everybody', async () => {
  const { cloud, mara, jonas, path, trim } = await setUp()
  await cloud.call(mara, 'POST', `${path}/sharing/invite`, { emails: [jonas.email] })
  const chaptersOf = async (account: typeof mara) =>
    (await cloud.call<TranscriptReply>(account, 'GET', path)).body.transcript.chaptersLlm?.map(
      ({ start, end, headline }) => [start, end, headline],
    )
  const chapters = [
    { start: 0, end: 10, headline: 'Is it on?', summary: '' },
    { start: 10, end: 40, headline: 'Thanks', summary: '' },
    { start: 40, end: 60, headline: 'Bye', summary: '' },
  ]
  await cloud.call(mara, 'POST', `${path}/chapters`, { chapters })
  // The last one loses nothing but silence.
  await trim(3, 50)
  const rest = [
    [10, 40, 'Thanks'],
    [40, 50, 'Bye'],
  ]
  // The owner sees the first chapter begin at the cut. The others miss it altogether, since its
  // headline may rest on the lost words, and the last one ends at 50 s for both.
  expect(await chaptersOf(mara)).toEqual([[3, 10, 'Is it on?'], ...rest])
  expect(await chaptersOf(jonas)).toEqual(rest)

  writeModelsSource(cloud.modelsSource)
  // Both are written by the cloud itself while the trim is in place, so they know only the
  // shortened text.
  for (const what of ['generate-chapters', 'regenerate-llm-analysis']) {
    expect((await cloud.call(mara, 'POST', `${path}/${what}`)).status).toBe(200)
  }
  const { summaryMarkdown } = (await cloud.call<TranscriptReply>(jonas, 'GET', path)).body.transcript
  expect(summaryMarkdown).toContain('Key Takeaways')
  const written = await chaptersOf(mara)
  // The new chapters begin at the cut and not at 0, as they too count in the times of the whole
  // recording.
  expect(written?.[0]?.[0]).toBe(3)
  expect(await chaptersOf(jonas)).toEqual(written)
  // A wider range only brings words back. It takes nothing from the chapters, so they stay as they
  // are for everyone.
  await trim(0, 60)
  expect(await chaptersOf(jonas)).toEqual(written)
})

test('a line that loses nothing but pauses begins and ends with what is left', () => {
  const line = { text: 'Yes.', start: 0, end: 4000, words: [{ text: 'Yes.', start: 2000, end: 3000 }] }
  // The line is bound by the range and not by its word: from 0 to 4 s it becomes 1 to 3.5 s,
  // although the word takes only 2 to 3 s. The pauses that fall away make no lines of their own
  // before or after.
  expect(cutText([line], { startSec: 1, endSec: 3.5 })).toMatchObject({
    before: [],
    kept: [{ start: 1000, end: 3500 }],
    after: [],
  })
})

test('only its owner trims a recording, and only to a range that it has', async () => {
  const { jonas, read, trim } = await setUp()
  expect((await trim(0, 10, jonas)).status).toBe(404)
  // An empty range, a reversed one, one that begins before the recording, and one that ends 30 s
  // after its 60 s, far more than the second of tolerance.
  for (const [start, end] of [
    [10, 10],
    [20, 10],
    [-1, 10],
    [0, 90],
  ] as const) {
    expect((await trim(start, end)).status).toBe(400)
  }
  // None of the refused requests has left a trim behind.
  expect((await read()).trim).toBeNull()
})
