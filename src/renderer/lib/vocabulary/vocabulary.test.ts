/*
 * Runs the word lists, the account's vocabulary, the term packs and the meter against a fake cloud
 * and a fake desktop. Each test gets a new cloud and a stored session, whose user is put in the
 * auth store because `getSignedInUserId` reads it there. A test first registers the answers of the
 * cloud, then starts a sync or change, and last looks at the account's list, the desktop settings
 * or the returned value. The parsers and the meter are called directly with small inputs.
 */
import { settings } from '@bridge/namespaces/settings'
import { useAuthStore } from '@renderer/lib/account/auth-store'
import type { TermPacksOverview } from '@shared/cloud/term-packs'
import { deferred } from '@shared/deferred'
import { settlesWithin } from '@shared/time/time-limit'
import { fakeCloud, json, storeSession } from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { beforeEach, expect, test } from 'vitest'
import { addLeftoverTerms, changeAccountVocabulary, syncAccountVocabulary } from './account-vocabulary'
import { decodeTermFile, splitTermList } from './term-list'
import { getTermPacks, parseTermPackDetail, parseTermPacksOverview, syncTermPackWords } from './term-packs'
import { termPackMeter } from './word-budget'

let cloud: ReturnType<typeof fakeCloud>

beforeEach(async () => {
  cloud = fakeCloud()
  const { user } = await storeSession()
  useAuthStore.setState({ user })
})

/** An account that keeps what it is sent. */
function account(terms: string[], maxTerms = 200) {
  // Built anew for each request, since the body of a `Response` can be read only once and `terms`
  // may have changed.
  const reply = () => Response.json({ terms, maxTerms, maxTermChars: 60, sources: {} })
  cloud.answer('GET /preferences/vocabulary', reply)
  cloud.answer('PUT /preferences/vocabulary', async (request) => {
    // Reading a clone leaves the body of the request itself unread.
    terms = ((await request.clone().json()) as { terms: string[] }).terms
    return reply()
  })
  // `read` is a function because each PUT replaces the array. `add` changes the list without a
  // request from here, as another computer would.
  return { read: () => terms, add: (term: string) => terms.push(term) }
}

test('the older list of a computer reaches the account once, and nothing of either is lost', async () => {
  const { user } = useAuthStore.getState()
  fakeDesktop.settings.custom_vocabulary = '["larch", "Neap", "bollard"]'
  // Room for three: the account has two, "Neap" is already there as "neap", "larch" takes the last
  // place, and "bollard" is left over.
  const { read } = account(['Lindqvist', 'neap'], 3)
  await syncAccountVocabulary()
  expect(read()).toEqual(['Lindqvist', 'neap', 'larch'])
  expect(fakeDesktop.settings).toEqual({
    custom_vocabulary: JSON.stringify(read()),
    custom_vocabulary_account_synced: '1',
    custom_vocabulary_leftover: JSON.stringify({ userId: user?.id, terms: ['bollard'] }),
  })

  // The second sync must not bring "larch" back: the older list has been handed over, and from now
  // on the account decides.
  await changeAccountVocabulary(() => ['Lindqvist'])
  await syncAccountVocabulary()
  expect(read()).toEqual(['Lindqvist'])
  expect(fakeDesktop.settings.custom_vocabulary).toBe('["Lindqvist"]')

  // The leftover names its user, so another one gets nothing from it and it stays stored.
  useAuthStore.setState({ user: user && { ...user, id: 'jonas' } })
  expect(await addLeftoverTerms()).toEqual({ added: 0, skipped: 0 })
  useAuthStore.setState({ user })
  // The account now holds one term of three, so "bollard" fits, and the leftover is cleared.
  expect(await addLeftoverTerms()).toEqual({ added: 1, skipped: 0 })
  expect(read()).toEqual(['Lindqvist', 'bollard'])
  expect(fakeDesktop.settings.custom_vocabulary_leftover).toBe('')
})

test('a change keeps what another computer has added meanwhile', async () => {
  const { read, add } = account(['larch'])
  await syncAccountVocabulary()
  // Added after the sync, so this computer has not seen it. It survives only if the change starts
  // from the account's present list.
  add('neap')
  await changeAccountVocabulary(({ terms }) => [...terms, 'bollard'])
  expect(read()).toEqual(['larch', 'neap', 'bollard'])
})

// biome-ignore format: a table
test.each([
  { text: 'a, b;c', pieces: ['a', 'b', 'c'] },
  { text: '\uFEFFLindqvist, Mara\r\nneap\ttide\n\n', pieces: ['Lindqvist, Mara', 'neap', 'tide'] },
  { text: 'one;"a ""b"", c", "x"y\n,', isCsv: true, pieces: ['one', 'a "b", c', 'xy'] },
])('$text is the list $pieces', ({ text, isCsv, pieces }) => {
  // The first text is a single line and is divided at its marks. The second has two filled lines,
  // so the comma stays and just the tab divides. In the third, the quotes protect a comma, the
  // space before "x" is dropped, and the last line gives two empty cells, which are filtered out.
  expect(splitTermList(text, isCsv)).toEqual(pieces)
})

test.each([
  { name: 'UTF-8', bytes: [0x4d, 0xc3, 0xbc, 0x6c] },
  { name: 'UTF-16', bytes: [0xff, 0xfe, 0x4d, 0, 0xfc, 0, 0x6c, 0] },
  { name: 'one byte for each letter', bytes: [0x4d, 0xfc, 0x6c] },
])('a file of words in $name keeps its letters', ({ bytes }) => {
  // In the last row 0xfc is not valid UTF-8, so the strict decoder throws and the one-byte reading
  // takes over.
  expect(decodeTermFile(new Uint8Array(bytes).buffer)).toBe('Mül')
})

test('what the service says of its packs is read as far as it can be used', async () => {
  expect(parseTermPacksOverview({ available: false })).toMatchObject({ language: 'en', families: [] })
  expect(() => parseTermPacksOverview({ available: 'yes' })).toThrow('term_packs_bad_response')
  const families = [
    { family: 'crystals', enabled: true },
    { family: 'hr', enabled: 1, pack: {} },
  ]
  // "crystals" is not a known subject and is dropped. `enabled: 1` is not `true`, so it counts as
  // off, and a pack without an id becomes null.
  expect(parseTermPacksOverview({ available: true, families, alsoInPack: ['TOIL'] })).toMatchObject({
    families: [{ family: 'hr', enabled: false, pack: null }],
    alsoInPack: ['toil'],
  })
  const pack = { id: 'hr-en', family: 'hr', terms: [{ term: '' }, null, { term: 'TOIL' }] }
  // One of the three entries has text, and the missing `termCount` falls back to that 1.
  expect(parseTermPackDetail(pack)).toMatchObject({ termCount: 1, terms: [{ term: 'TOIL', hidden: false }] })
  cloud.answer('GET /preferences/term-packs', json({}, 503))
  await expect(getTermPacks()).rejects.toMatchObject({ message: 'term_packs_http_503', status: 503 })
})

test('this computer gets the words of the packs that are on, without the hidden ones', async () => {
  // The pack's id is the name of the subject, which gives the paths answered below. "finance" is
  // off, so it needs no answer.
  const family = (family: string, enabled: boolean) => ({ family, enabled, pack: { id: family } })
  const families = [family('legal', true), family('finance', false), family('hr', true)]
  const terms = (...words: string[]) => words.map((term) => ({ term, hidden: term.startsWith('-') }))
  cloud.answer(
    'GET /preferences/term-packs/legal',
    json({ ...families[0], id: 'legal', terms: terms('A1', '-', 'A2') }),
  )
  cloud.answer('GET /preferences/term-packs/hr', json({ ...families[2], id: 'hr', terms: terms('B1', 'a2') }))
  cloud.answer('GET /preferences/term-packs', json({ available: true, families } as unknown as TermPacksOverview))
  await syncTermPackWords()
  // The packs take turns: A1, B1, A2. "-" is hidden, and "a2" is the same word as "A2" in other
  // letters.
  expect(fakeDesktop.settings.term_pack_vocabulary).toBe('["A1","B1","A2"]')
  const writes = fakeDesktop.callsOf(settings.set).length
  await syncTermPackWords()
  // The same words a second time cause no write.
  expect(fakeDesktop.callsOf(settings.set)).toHaveLength(writes)
})

test('a subject that is switched off while its words are on their way leaves none of them here', async () => {
  const { promise: words, resolve: answer } = deferred<Response>()
  // The overview's answer reads this object at each request, so changing `enabled` below changes
  // what the next run is told.
  const legal = { family: 'legal', enabled: true, pack: { id: 'legal' } }
  cloud.answer('GET /preferences/term-packs/legal', () => words)
  cloud.answer('GET /preferences/term-packs', () => Response.json({ available: true, families: [legal] }))
  const earlier = syncTermPackWords()
  // The earlier run must have seen the subject switched on before it is switched off, or there
  // would be nothing to clear.
  await expect.poll(() => cloud.requestsOf('GET /preferences/term-packs/legal')).toHaveLength(1)
  legal.enabled = false
  const later = syncTermPackWords()
  // Time enough to overtake the earlier one.
  await settlesWithin(later, 100)
  answer(Response.json({ ...legal, id: 'legal', terms: [{ term: 'estoppel' }] }))
  // The earlier run stores "estoppel" and frees the lock. The later one then reads the subject as
  // off and empties the list.
  await Promise.all([earlier, later])
  expect(fakeDesktop.settings.term_pack_vocabulary ?? '[]').toBe('[]')
})

test.each([
  { own: 12, packs: 203, capacityWords: 399, waiting: 9, expected: [215, 399, 184, 9, 3] },
  { own: 500, packs: 203, capacityWords: 400, waiting: 0, expected: [703, 703, 0, 0, 0] },
])('the meter never shows more than fits: $expected', ({ own, packs, capacityWords, waiting, expected }) => {
  const share = (count: number) => ({ count, chars: 0 })
  // The parser fills in `learned` and `shared` as zero. In the first row 12 + 203 = 215 of 399
  // leaves 184 free, and 9 waiting less 6 samples makes 3. In the second, 703 used words raise the
  // capacity of 400 to 703.
  const { budget } = parseTermPacksOverview({
    available: true,
    budget: { own: share(own), packs: { ...share(packs), waiting, waitingSample: [...'abcdef'] }, capacityWords },
  })
  const meter = termPackMeter(budget)
  expect([meter.used, meter.capacity, meter.free, meter.waiting, meter.waitingMore]).toEqual(expected)
})
