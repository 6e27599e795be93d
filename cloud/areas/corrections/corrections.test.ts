/*
 * Runs corrections through the HTTP interface of a test cloud, from the replacement in a
 * transcript to what the dictionary learns from it. `setUp` seeds identical transcripts for one
 * account and hands back small helpers that send a correction or read the stored state again. The
 * tests depend on the order of their calls, because each correction changes the text that the next
 * one searches.
 */
import type { ReplaceTextReply, RestoreTextReply } from '@shared/cloud/corrections'
import type { TranscriptReply } from '@shared/cloud/transcripts'
import type { AccountVocabulary } from '@shared/cloud/vocabulary'
import { startTestCloud } from '@test/fixtures/cloud'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { expect, test } from 'vitest'

/**
 * Gives each word a slot of 100 ms, of which it fills 90. In a line that starts at 1000, the
 * second word runs from 1100 to 1190.
 */
const spoken = (text: string, start: number) => ({
  text,
  start,
  end: start + 1000,
  words: text
    .split(' ')
    .map((word, index) => ({ text: word, start: start + index * 100, end: start + index * 100 + 90 })),
})

async function setUp(count = 1) {
  const cloud = await startTestCloud()
  const [mara, jonas] = await cloud.createTwoAccounts()
  // The name "Jon" occurs twice as a whole word, once in each line. "Jonas" is there to show that
  // a longer word with the same beginning is left alone.
  const segments = [spoken('Jon said hi.', 0), spoken('Then Jon left, Jonas too.', 1000)]
  const summaryMarkdown = 'Jon left.'
  const seeds = Array.from({ length: count }, () => ({ segments, summaryMarkdown, oneLinerSummary: null }))
  const ids = seedTranscripts(cloud, mara, seeds).map(({ id }) => id)
  const [first = ''] = ids
  // Fields in `change` override the defaults, so `replace({})` turns "jon" into "John" in the
  // first transcript without touching the summary.
  const replace = (change: object, { id = first, account = mara } = {}) =>
    cloud.call<ReplaceTextReply>(account, 'POST', `/transcripts/${id}/text/replace`, {
      find: 'jon',
      replace: 'John',
      addToDictionary: false,
      ...change,
    })
  const read = async () => (await cloud.call<TranscriptReply>(mara, 'GET', `/transcripts/${first}`)).body.transcript
  const dictionary = async () => (await cloud.call<AccountVocabulary>(mara, 'GET', '/preferences/vocabulary')).body
  return { cloud, mara, jonas, ids, replace, read, dictionary }
}

test('a word is replaced everywhere as it was typed, with its times, and in the summary when asked', async () => {
  const { replace, read, jonas } = await setUp()
  // The second account gets the answer for a transcript that does not exist. The owner's call
  // below still finds both matches.
  expect(await replace({}, { account: jonas })).toMatchObject({ status: 404 })
  // `$&` means "the matched text" in a JavaScript replacement string. It has to arrive literally,
  // as must the apostrophe.
  expect((await replace({ replace: "J$&n O'Neil" })).body).toMatchObject({ replacements: 2, summaryReplacements: 0 })
  const { segments, summaryMarkdown, fullText } = await read()
  expect(fullText).toBe("J$&n O'Neil said hi. Then J$&n O'Neil left, Jonas too.")
  // One word became two, which share its 90 ms by length: "J$&n" has 4 of the 10 characters, so it
  // gets 36 ms and ends at 1136.
  expect(segments[1]?.words).toEqual([
    { text: 'Then', start: 1000, end: 1090 },
    { text: 'J$&n', start: 1100, end: expect.closeTo(1136) },
    { text: "O'Neil", start: expect.closeTo(1136), end: 1190 },
    { text: 'left,', start: 1200, end: 1290 },
    { text: 'Jonas', start: 1300, end: 1390 },
    { text: 'too.', start: 1400, end: 1490 },
  ])
  expect(summaryMarkdown).toBe('Jon left.')
  expect((await replace({ summary: true })).body).toMatchObject({ replacements: 0, summaryReplacements: 1 })
})

test('an undone correction leaves no trace, also in what the dictionary learns from', async () => {
  const { cloud, mara, ids, replace, read } = await setUp(2)
  const before = await read()
  const correction = { find: 'jon', replace: 'Jonas' }
  const { replaced } = (await replace({ ...correction, summary: true })).body
  // Changes the second line once more, so that it no longer reads as the first correction left it.
  await replace({ find: 'left', replace: 'stayed', occurrence: 0 })
  const restore = () =>
    cloud.call<RestoreTextReply>(mara, 'POST', `/transcripts/${ids[0]}/text/restore`, { ...correction, ...replaced })
  // The line that was corrected again stays so.
  expect((await restore()).body.restored).toBe(2)
  const { segments, summaryMarkdown } = await read()
  expect(segments).toMatchObject([before.segments[0], { text: 'Then Jonas stayed, Jonas too.' }])
  expect(summaryMarkdown).toBe('Jon left.')
  // The count is 1 because the undone correction in the first transcript was forgotten; otherwise
  // this would be the second.
  expect((await replace(correction, { id: ids[1] })).body.glossary).toMatchObject({ corrections: 1 })
})

test('one occurrence is replaced alone, and refused once it is gone', async () => {
  const { replace, read } = await setUp()
  // Occurrences count from 0 across the lines, so 1 is the "Jon" in the second line. Afterwards a
  // single match is left and index 1 points at nothing.
  expect((await replace({ occurrence: 1 })).body).toMatchObject({ replacements: 1 })
  expect((await read()).fullText).toBe('Jon said hi. Then John left, Jonas too.')
  expect(await replace({ occurrence: 1 })).toMatchObject({ status: 409 })
  // Another computer has corrected a match meanwhile, so that the first is perhaps another one.
  expect(await replace({ occurrence: 0, matches: 2 })).toMatchObject({ status: 409 })
  expect((await replace({ occurrence: 0, matches: 1 })).body).toMatchObject({ replacements: 1 })
})

test('the dictionary learns a term from three transcripts, and never again once it was taken back', async () => {
  const { cloud, mara, ids, replace, dictionary } = await setUp(4)
  const outcomes = []
  // One after another, since each reply reports the count so far.
  for (const id of ids.slice(0, 3)) outcomes.push((await replace({}, { id })).body.glossary)
  expect(outcomes).toEqual([
    { action: 'suggested', term: 'John', corrections: 1 },
    { action: 'suggested', term: 'John', corrections: 2 },
    { action: 'added', term: 'John', corrections: 3 },
  ])
  expect(await dictionary()).toMatchObject({ terms: ['John'], sources: { john: 'learned' } })

  await cloud.call(mara, 'POST', '/preferences/vocabulary/learned', { term: 'John', action: 'undo' })
  // A fourth transcript passes the threshold again, yet the term that was taken back is not even
  // suggested. The text itself is still corrected.
  expect((await replace({}, { id: ids[3] })).body).toMatchObject({ replacements: 2, glossary: null })
  expect((await dictionary()).terms).toEqual([])
})

test('a whole list replaces the dictionary, without doubles, and a correction can add to it', async () => {
  const { cloud, mara, replace, dictionary } = await setUp()
  // The second term equals the first apart from case and a space, the third is too long, and the
  // double space in the last shrinks to one.
  await cloud.call(mara, 'PUT', '/preferences/vocabulary', { terms: ['Quorvel', ' quorvel', 'x'.repeat(61), 'Zoë  K'] })
  expect((await dictionary()).terms).toEqual(['Quorvel', 'Zoë K'])
  // Asked for outright, a term is added at the first correction instead of the third.
  expect((await replace({ addToDictionary: true })).body.glossary).toMatchObject({ action: 'added', term: 'John' })
  expect((await dictionary()).terms).toEqual(['Quorvel', 'Zoë K', 'John'])
})
