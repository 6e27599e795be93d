/*
 * Tests search through the HTTP route, from seeded recordings to the reply. They cover which words
 * match in several scripts, how later changes to a recording show up, what each list in the reply
 * holds, and which lines count as moments. No test starts the indexing itself: every change is
 * followed straight by a search, which must already see it.
 */
import type { SearchReply } from '@shared/cloud/search'
import { startTestCloud } from '@test/fixtures/cloud'
import { seedCollection } from '@test/fixtures/cloud/seeds/collections'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { expect, test } from 'vitest'

/**
 * Times are in milliseconds here, while the reply counts in seconds: a start of 65,000 comes back
 * as `atSec` 65.
 */
const line = (text: string, start = 0) => ({ text, start, end: start + 1000, speaker: 'A' })

async function searching() {
  const cloud = await startTestCloud()
  const [mara, jonas] = await cloud.createTwoAccounts()
  const search = async (query: string, account = mara) =>
    (await cloud.call<SearchReply>(account, 'GET', `/search?q=${encodeURIComponent(query)}`)).body
  const titles = async (query: string, account = mara) =>
    (await search(query, account)).recordings.map(({ title }) => title)
  return { cloud, mara, jonas, search, titles }
}

test('finds words in titles, summaries, names and lines, in any script, by their beginning', async () => {
  const { cloud, mara, jonas, titles } = await searching()
  seedTranscripts(cloud, mara, [
    { name: 'Budget', segments: [line('Nothing.')] },
    { name: 'Said', segments: [line('The budget is fine.')] },
    { name: 'Summary', summaryMarkdown: 'The **quarterly** budgets', segments: [] },
    { name: 'People', attendeeNames: ['Zoë Ångström <zoe@x.example>'], segments: [] },
    { name: '企画会議', segments: [line('来週の予算を確認します。')] },
    { name: 'Встреча', segments: [line('Бюджет утверждён.')] },
    { name: 'اجتماع', segments: [line('الميزانية جاهزة')] },
  ])
  // The hit in the title must come first. The other two, one from a line and one from a summary,
  // may come in either order.
  expect(await titles('budget')).toEqual(['Budget', expect.any(String), expect.any(String)])
  // Each query must find exactly one recording. Together they show that case, accents and word
  // order do not matter, that all words must be there though in different fields, that Japanese is
  // found in the middle of a text, that Arabic is found without its article, and that quotes,
  // stars and brackets do not break the search.
  for (const [query = '', found] of [
    ['BUDG quarter', 'Summary'],
    ['zoe angstrom', 'People'],
    ['予算', '企画会議'],
    ['会議', '企画会議'],
    ['бюдж', 'Встреча'],
    ['Утверждён', 'Встреча'],
    ['утвержден', 'Встреча'],
    ['الميزانية', 'اجتماع'],
    ['ميزانية', 'اجتماع'],
    ['"fine*" (budget', 'Said'],
    ['su', 'Summary'],
    ['is budget', 'Said'],
  ]) {
    // Soft, so one failing query does not hide the rest; the query is the message that tells them
    // apart.
    expect.soft(await titles(query), query).toEqual([found])
  }
  // None of these may match: characters in the wrong order, the end of a word, two letters that
  // only begin a spoken word ('fine'), 'OR' as an operator, and signs without a word. By contrast,
  // 'su' above does find a title by two letters.
  for (const query of ['算予', 'udget', 'fi', 'budget OR zebra', '* " ( ..']) {
    expect.soft(await titles(query), query).toEqual([])
  }
  expect(await titles('budget', jonas)).toEqual([])
})

test('what was renamed, corrected, cut off, trashed or deleted is found as it is now', async () => {
  const { cloud, mara, titles } = await searching()
  // The second line starts at 60 seconds and has a speaker of its own, so a trim that ends at 30
  // has to take both the words and the name out of the search.
  const segments = [line('We met the zebra.'), { ...line('And a giraffe.', 60_000), speakerOverride: 'Kim Lee' }]
  const [recording] = seedTranscripts(cloud, mara, [{ name: 'Zoo', segments, durationSec: 120 }])
  const path = `/transcripts/${recording?.id}`
  expect(await titles('zebra')).toEqual(['Zoo'])

  await cloud.call(mara, 'PATCH', `/sessions/${recording?.sessionId}`, { name: 'Safari' })
  await cloud.call(mara, 'POST', `${path}/text/replace`, { find: 'zebra', replace: 'okapi', addToDictionary: false })
  // The old title and the old word must be gone, not merely joined by the new ones.
  expect([await titles('zoo'), await titles('zebra'), await titles('safari okapi')]).toEqual([[], [], ['Safari']])

  await cloud.call(mara, 'POST', `${path}/trim`, { startSec: 0, endSec: 30 })
  expect([await titles('giraffe'), await titles('kim lee')]).toEqual([[], []])
  await cloud.call(mara, 'DELETE', `${path}/trim`)
  // Taking the trim away brings back both, so trimming has to cause a fresh reading of the
  // recording in each direction.
  expect([await titles('giraffe'), await titles('kim lee')]).toEqual([['Safari'], ['Safari']])

  // Deleting the session only puts it in the trash, from where it can be restored; deleting the
  // transcript further down is final.
  await cloud.call(mara, 'DELETE', `/sessions/${recording?.sessionId}`)
  expect(await titles('okapi')).toEqual([])
  await cloud.call(mara, 'POST', `/sessions/${recording?.sessionId}/restore`)
  expect(await titles('okapi')).toEqual(['Safari'])
  await cloud.call(mara, 'DELETE', path)
  // Asks the index table directly, since an empty search reply would not prove that the words have
  // left it.
  expect(cloud.service.store.one(`SELECT count(*) AS rows FROM search_index WHERE search_index MATCH 'okapi'`)).toEqual(
    {
      rows: 0,
    },
  )
})

test('moments are looked for only when they are asked for; each list has its limit', async () => {
  const { cloud, mara, search } = await searching()
  seedCollection(cloud, mara, 'Launch')
  // Two lines hold the word, at 65 and 90 seconds, and a third does not, which tells the first
  // match, all matches and no match apart.
  const segments = [line('Hello.'), line('The launch is near.', 65_000), line('Launch plans for March.', 90_000)]
  const seeded = seedTranscripts(cloud, mara, [
    { name: 'Call', segments, speakers: [{ id: 'a', label: 'A', displayName: 'Lara Launch' }] },
    { name: 'Launch', segments: [] },
    { name: 'Launch again', segments: [] },
  ])
  // Recordings with the word in their title come before 'Call', which has it in its lines and in a
  // speaker's name. `said` shows the first matching line only.
  expect((await search('launch')).recordings).toMatchObject([
    { title: 'Launch' },
    { title: 'Launch again' },
    { title: 'Call', said: { atSec: 65, text: 'The launch is near.' } },
  ])
  // Without `include`, the status says that moments were not looked for, which differs from having
  // found none. A collection without members is still listed.
  expect(await search('launch')).toMatchObject({
    terms: ['launch'],
    momentsStatus: 'not_requested',
    moments: [],
    people: [{ name: 'Lara Launch', recordingCount: 1 }],
    collections: [{ name: 'Launch', memberCount: 0 }],
  })
  // The query goes into the address as it is, so a caller can add further parameters to it, such
  // as '&limit=2'.
  const moments = (query: string) => cloud.call<SearchReply>(mara, 'GET', `/search?include=moments&q=${query}`)
  const recording = { id: seeded[0]?.id, title: 'Call' }
  // Three recordings match but two are returned, and the two moments are counted apart from them.
  expect((await moments('launch&limit=2')).body).toMatchObject({
    momentsStatus: 'ok',
    recordings: [{}, {}],
    moments: [
      { recording, atSec: 65, text: 'The launch is near.' },
      { recording, atSec: 90 },
    ],
  })
  // A moment needs all the words in one line: 'The launch is near.' has no 'March', so only the
  // line at 90 is left.
  expect((await moments('launch%20march')).body.moments).toMatchObject([{ atSec: 90 }])
  expect((await moments('x'.repeat(201))).status).toBe(400)
})

test('a moment is a line that has the words as the search found them', async () => {
  const { cloud, mara } = await searching()
  // The arrow hands on the text alone. Given to `map` directly, `line` would take the index as its
  // start.
  const segments = [
    'As I said, hello again',
    'Wait, the main thing',
    'That was plain',
    'We started late',
    'What AI can do',
    'Let us follow up on the budget plan',
    'Art is long',
    '明日はAIと予算',
    'الميزانية جاهزة',
  ].map((text) => line(text))
  seedTranscripts(cloud, mara, [{ name: 'Call', segments }])
  // The seeded lines hold traps: 'said', 'Wait', 'main' and 'plain' contain 'ai', and 'started'
  // contains 'art', yet none of them may match. 'AI' between Japanese characters must match, and
  // 'follow-up' must find 'follow up'.
  for (const [query = '', ...found] of [
    ['AI', 'What AI can do', '明日はAIと予算'],
    ['art', 'Art is long'],
    ['"budget plan"', 'Let us follow up on the budget plan'],
    ['follow-up', 'Let us follow up on the budget plan'],
    ['「予算」', '明日はAIと予算'],
    ['ميزانية', 'الميزانية جاهزة'],
  ]) {
    const path = `/search?include=moments&q=${encodeURIComponent(query)}`
    const { moments, recordings } = (await cloud.call<SearchReply>(mara, 'GET', path)).body
    const texts = moments.map(({ text }) => text)
    // The last value compared is the line shown with the recording itself, which must be the same
    // as the first moment.
    expect.soft([...texts, recordings[0]?.said?.text], query).toEqual([...found, found[0]])
  }
})
