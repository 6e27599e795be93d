/*
 * Stores transcripts through the cache calls and searches them through the search call, so that
 * storing, indexing and querying are tested together. Two transcripts have a title and a text, the
 * third a title alone. Most checks compare just the ids found, in their order.
 */
import { setUpStoredData } from '@test/fixtures/stored-data'
import { expect, test, vi } from 'vitest'

async function setUpTranscripts() {
  const { cache, offline } = setUpStoredData().desktop
  await cache.setTranscripts([
    { id: 'once', fileName: 'Weekly call' },
    { id: 'often', fileName: 'Planning' },
    { id: 'unopened', fileName: 'rec.wav', suggestedTranscriptName: 'Offsite' },
  ])
  // The text holds "not" and "or" as plain words, so a query with these operators finds it only if
  // they are taken as words.
  await cache.setTranscriptDetail('once', { text: 'We met at the café and did not talk about the budget, or so.' })
  // Two segments with the word in both: this ranks above `once`, and the snippet shows the
  // segments joined by a space.
  await cache.setTranscriptDetail('often', { segments: [{ text: 'Budget first.' }, { text: 'Then the budget.' }] })
  const find = async (query: string) => (await offline.fts.searchTranscripts(query)).map((hit) => hit.transcript_id)
  return { cache, offline, find }
}

test('the best match comes first, with its words marked', async () => {
  const { offline } = await setUpTranscripts()
  expect(await offline.fts.searchTranscripts('budget')).toMatchObject([
    { transcript_id: 'often', title: 'Planning', snippet: '<mark>Budget</mark> first. Then the <mark>budget</mark>.' },
    { transcript_id: 'once' },
  ])
})

test.each([
  { name: 'a title alone', query: 'offsite', found: ['unopened'] },
  { name: 'all words, whatever their accents', query: 'CAFE weekly', found: ['once'] },
  { name: 'operators as words', query: 'budget NOT cafe OR', found: ['once'] },
  { name: 'a stray quote', query: '"budget" "first', found: ['often'] },
  { name: 'quotes and operators only', query: '"" * ^ ( ) : - + {} \' \0', found: [] },
  { name: 'an id', query: 'transcript_id:often', found: [] },
  { name: '10,000 characters of one word', query: 'café '.repeat(2000), found: ['once'] },
  { name: '10,000 characters of many', query: Array.from({ length: 2000 }, (_, n) => `w${n}`).join('"'), found: [] },
  { name: '10,000 characters without a gap', query: 'x'.repeat(10_000), found: [] },
  { name: 'no text', query: 42 as never, found: [] },
])('a query of $name', async ({ query, found }) => {
  const { find } = await setUpTranscripts()
  // The spy may hold calls from an earlier case, so they are cleared. An empty list is also what a
  // failed search falls back to, so the ids alone would not tell a clean miss from an error.
  const warn = vi.spyOn(console, 'warn').mockClear()
  expect(await find(query)).toEqual(found)
  expect(warn).not.toHaveBeenCalled()
})

test('a new title and a new text replace the old ones', async () => {
  const { cache, find } = await setUpTranscripts()
  await cache.setTranscripts([{ id: 'once', fileName: 'Retro' }])
  // Both words must match, so the second query shows that the new title is found together with the
  // text stored before.
  expect([await find('weekly'), await find('retro cafe')]).toEqual([[], ['once']])
  // Now the text changes and the title stays: "cafe" is gone, while "retro" still matches.
  await cache.setTranscriptDetail('once', { fullText: 'Corrected' })
  expect([await find('cafe'), await find('retro corrected')]).toEqual([[], ['once']])
})

test('there are 50 hits unless a limit above 0 is given, and never more than 200', async () => {
  const { cache, offline } = setUpStoredData().desktop
  // 250 matches are more than the cap, so the 200 for a limit of 1000 comes from the cap and not
  // from a lack of transcripts.
  await cache.setTranscripts(Array.from({ length: 250 }, (_, index) => ({ id: `t${index}`, fileName: 'Call' })))
  const results = await Promise.all(
    [undefined, 0, -1, 3, 1000].map((limit) => offline.fts.searchTranscripts('call', limit)),
  )
  expect(results.map((hits) => hits.length)).toEqual([50, 50, 50, 3, 200])
})
