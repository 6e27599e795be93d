import type { HiddenPackWords, TermPackDetail, TermPacksOverview } from '@shared/cloud/term-packs'
import { TERM_PACK_FAMILIES } from '@shared/cloud/term-packs'
import { startTestCloud } from '@test/fixtures/cloud'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { expect, test } from 'vitest'

const PACKS = '/preferences/term-packs'

async function setUp() {
  const cloud = await startTestCloud()
  const [mara, jonas] = await cloud.createTwoAccounts()
  const call = async <Reply>(method: string, path: string, body?: object) =>
    (await cloud.call<Reply>(mara, method, path, body)).body
  const read = () => call<TermPacksOverview>('GET', PACKS)
  const turnOn = (family: string) => call<TermPacksOverview>('PUT', `${PACKS}/families/${family}`, { enabled: true })
  return { cloud, mara, jonas, call, read, turnOn }
}

test('the meter counts every word once, and says how many have no room', async () => {
  const { call, read, turnOn } = await setUp()
  await call('PUT', '/preferences/vocabulary', { terms: ['Lindqvist', 'lien'] })
  const { budget, alsoInPack } = await turnOn('legal')
  const legal = await call<TermPackDetail>('GET', `${PACKS}/legal-en`)
  expect(budget).toMatchObject({ own: { count: 2 }, packs: { count: legal.termCount - 1, waiting: 0 } })
  expect(alsoInPack).toEqual(['lien'])

  for (const family of TERM_PACK_FAMILIES) await turnOn(family)
  const { own, packs, capacityWords, freeChars, maxChars } = (await read()).budget
  expect(packs.waiting).toBeGreaterThan(packs.waitingSample.length)
  expect([capacityWords, freeChars]).toEqual([own.count + packs.count, 0])
  expect(own.chars + packs.chars).toBeLessThanOrEqual(maxChars)
})

test('a hidden word leaves the recording, and other accounts do not notice', async () => {
  const { cloud, jonas, call, read, turnOn } = await setUp()
  const before = (await turnOn('hr')).budget.packs.count
  const change = { word: 'TOIL', hidden: true }
  expect(await call<HiddenPackWords>('PUT', `${PACKS}/hr-en/hidden`, change)).toEqual({
    packId: 'hr-en',
    hidden: ['toil'],
  })
  const { budget, families } = await read()
  expect(budget.packs.count).toBe(before - 1)
  expect(families.at(-1)).toMatchObject({ family: 'hr', enabled: true, hiddenCount: 1 })
  const others = (await cloud.call<TermPacksOverview>(jonas, 'GET', PACKS)).body
  expect(others.families.at(-1)).toMatchObject({ enabled: false, hiddenCount: 0 })
  expect(await cloud.call(jonas, 'GET', `${PACKS}/none`)).toMatchObject({ status: 404 })
})

test('a subject without a version in the language of the recordings says so', async () => {
  const { cloud, mara, call, read } = await setUp()
  await call('PUT', '/preferences/ui-language', { uiLanguage: 'de' })
  // As many in one language as in the other.
  seedTranscripts(cloud, mara, [{ language: 'nl' }, { language: 'de' }])
  const { language, families } = await read()
  expect(language).toBe('de')
  expect(families.flatMap(({ family, pack }) => (pack ? [family] : []))).toEqual(['technology-and-brands'])
})
