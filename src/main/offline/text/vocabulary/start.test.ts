/*
 * Exercises the spelling requests against stored data: the tests add recordings, call the offline
 * queue, and compare the replies with the JSON file and the stored summary. setUp starts the
 * service with two terms, Supabase and Jonas, so that 'Superbase' and 'Jones' become suggestions.
 * The calls within a test build on one another, because a correction changes the file that the
 * next call reads.
 */
import { readFileSync } from 'node:fs'
import { getLocalEnrichment, saveLocalEnrichment } from '@main/database/local/enrichment'
import { writeSetting } from '@main/database/settings'
import { onLocalRecordingsChanged } from '@main/offline/recordings/changes'
import { asStagingId } from '@shared/ids'
import { ADA, BEN } from '@test/fixtures/database'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { expect, onTestFinished, test, vi } from 'vitest'
import { startSpellings } from './start'

const clientStagingId = asStagingId('a')
/**
 * A recording added without this is still bound for the cloud, and the suggestion requests refuse
 * it as NOT_LOCAL.
 */
const KEPT = { sync_scope: 'local' } as const

function setUp() {
  const { db, desktop, userDataDir, recordings } = setUpStoredData()
  onTestFinished(startSpellings({ recordings }))
  writeSetting(db, 'custom_vocabulary', '["Supabase", "Jonas"]')
  const add = addLocalRecording.bind(null, db, userDataDir)
  return { add, db, queue: desktop.offline.queue, busy: recordings.busy }
}

test('a suggestion is accepted in one place, then everywhere, and another one is dismissed for good', async () => {
  const { add, queue } = setUp()
  const segments = ['On Superbase.', 'Ask Jones.', 'Superbase it is.'].map((text, start) => ({
    text,
    start,
    end: start + 1,
  }))
  const { jsonPath } = add(ADA, { clientStagingId, segments }, KEPT)
  const textOf = () =>
    JSON.parse(readFileSync(jsonPath, 'utf8'))
      .segments.map(({ text }: { text: string }) => text)
      .join(' ')
  const read = async () => {
    const reply = await queue.spellingSuggestions({ clientStagingId })
    return reply.ok ? reply.suggestions : []
  }
  const [misheard, name] = await read()
  expect([misheard, name]).toMatchObject([{ from: 'Superbase', count: 2 }, { to: 'Jonas' }])
  // Leaves out the first of the two places, so just the third segment is corrected and the first
  // stays on offer.
  const ids = misheard?.occurrences.slice(1).map(({ id }) => id)
  expect(await queue.acceptSpellingSuggestions({ clientStagingId, ids })).toEqual({ ok: true, replaced: 1 })
  expect(textOf()).toBe('On Superbase. Ask Jones. Supabase it is.')
  expect(await queue.dismissSpellingSuggestion({ clientStagingId, key: name?.key ?? '' })).toEqual({ ok: true })
  expect(await read()).toMatchObject([{ from: 'Superbase', count: 1 }])
  // A key instead of ids takes the places that are left under it.
  await queue.acceptSpellingSuggestions({ clientStagingId, key: misheard?.key })
  expect([textOf(), await read()]).toEqual(['On Supabase. Ask Jones. Supabase it is.', []])
})

test('corrections that follow one another at once are all made, and the others are still offered', async () => {
  const { add, queue } = setUp()
  const segments = ['On Superbase.', 'Ask Jones.', 'Superbase it is.'].map((text, start) => ({
    text,
    start,
    end: start + 1,
  }))
  add(ADA, { clientStagingId, segments }, KEPT)
  const found = await queue.spellingSuggestions({ clientStagingId })
  const [misheard, name] = found.ok ? found.suggestions : []
  const ids = misheard?.occurrences.slice(1).map(({ id }) => id)
  // None waits for the one before. The claim these corrections hold has the reason 'spelling',
  // which isBusy lets pass, so the read is answered with busy false.
  const replies = await Promise.all([
    queue.dismissSpellingSuggestion({ clientStagingId, key: name?.key ?? '' }),
    queue.acceptSpellingSuggestions({ clientStagingId, ids }),
    queue.spellingSuggestions({ clientStagingId }),
  ])
  expect(replies).toMatchObject([{ ok: true }, { replaced: 1 }, { busy: false }])
  expect(await queue.spellingSuggestions({ clientStagingId })).toMatchObject({ suggestions: [{ count: 1 }] })
})

test('what was corrected without asking is undone', async () => {
  const { add, queue } = setUp()
  const segments = [{ start: 0, end: 1, text: 'On Supabase.' }]
  const fixes = [{ from: 'Superbase', to: 'Supabase' }]
  // fixedText has to equal the segment's text, or the record would count as edited since and not
  // be offered for undo.
  const records = [{ index: 0, text: 'On Superbase.', fixedText: 'On Supabase.', fixes }]
  add(ADA, { clientStagingId, segments, vocabularyAutoApplied: { segments: records } }, KEPT)
  expect(await queue.spellingSuggestions({ clientStagingId })).toMatchObject({
    autoApplied: [{ ...fixes[0], count: 1 }],
  })
  expect(await queue.undoAutoSpellings({ clientStagingId })).toEqual({ ok: true, restored: 1 })
  // With 'Superbase' back in the text it is found again, so one suggestion takes the place of the
  // fix.
  expect(await queue.spellingSuggestions({ clientStagingId })).toMatchObject({ autoApplied: [], suggestions: [{}] })
})

test('words are replaced in one place and then everywhere, with their times and in the summary, until Undo', async () => {
  const { add, db, queue } = setUp()
  // Spaces belong to the words, so that laid end to end they spell the segment's text.
  const words = ['Jon', ' said', ' hi.'].map((text, start) => ({ text, start, end: start + 1 }))
  const segments = [
    { start: 0, end: 3, text: 'Jon said hi.', words },
    { start: 3, end: 4, text: 'Then Jon left.' },
  ]
  // Added without KEPT: replaceText takes recordings bound for the cloud too.
  const { jsonPath } = add(ADA, { clientStagingId, segments, text: 'Jon said hi. Then Jon left.' })
  saveLocalEnrichment(db, { stagingId: clientStagingId, oneLinerSummary: 'Jon left.', summaryMarkdown: '# Jonas' })
  const stored = () => JSON.parse(readFileSync(jsonPath, 'utf8'))
  const refreshLists = vi.fn()
  onTestFinished(onLocalRecordingsChanged(refreshLists))
  const correction = { clientStagingId, find: 'jon', replace: 'Jo Ann' }
  // Occurrences count from 0 over the segments, so this is the 'Jon' of the second one.
  expect(await queue.replaceText({ ...correction, occurrence: 1 })).toMatchObject({ ok: true, replacements: 1 })
  // One 'jon' is left by now: there is no occurrence 1, and a caller that still counts 2 matches
  // has an outdated view.
  for (const gone of [{ occurrence: 1 }, { occurrence: 0, matches: 2 }]) {
    expect(await queue.replaceText({ ...correction, ...gone })).toMatchObject({ code: 'OCCURRENCE_GONE' })
  }
  // Taken after the first replacement, so undo is expected to bring back 'Jon' in the first
  // segment only.
  const before = stored().segments
  const everywhere = await queue.replaceText({ ...correction, summary: true })
  expect(everywhere).toMatchObject({ ok: true, replacements: 1, summaryReplacements: 1 })
  // 'Jon' ran from 0 to 1; its two new words share that time.
  expect(stored().segments).toMatchObject([
    {
      text: 'Jo Ann said hi.',
      words: [{ text: 'Jo', start: 0 }, { text: ' Ann', end: 1 }, { text: ' said' }, { text: ' hi.' }],
    },
    { text: 'Then Jo Ann left.' },
  ])
  // Replacing segments sets the whole text to undefined, which JSON leaves out.
  expect(stored()).not.toHaveProperty('text')
  expect(getLocalEnrichment(db, clientStagingId)).toMatchObject({
    oneLinerSummary: 'Jo Ann left.',
    summaryMarkdown: '# Jonas',
  })
  expect(refreshLists).toHaveBeenCalled()

  if (!everywhere.ok) return
  const { lines, summary } = everywhere.replaced
  // As the account sends them.
  const speaker = null as unknown as undefined
  const sent = lines.map((line) => ({ ...line, words: line.words?.map((word) => ({ ...word, speaker })) }))
  const undo = () => queue.restoreText({ clientStagingId, lines: sent, summary })
  // The first undo restores one line and one summary text; the second finds the old words in place
  // already.
  expect([await undo(), await undo()]).toEqual([
    { ok: true, restored: 2 },
    { ok: true, restored: 0 },
  ])
  expect(stored().segments).toEqual(before)
  expect(getLocalEnrichment(db, clientStagingId)).toMatchObject({ oneLinerSummary: 'Jon left.' })
})

test('a transcript is left alone while something else rewrites it, on its way to the cloud, and for others', async () => {
  const { add, queue, busy } = setUp()
  add(ADA, { clientStagingId }, KEPT)
  add(ADA, { clientStagingId: 'new', speakersPending: true }, { ...KEPT, initial_state: 'enriching' })
  // Enriching without speakersPending is only the wait for a summary, so it doesn't count as busy.
  add(ADA, { clientStagingId: 'summarised' }, { ...KEPT, initial_state: 'enriching' })
  add(ADA, { clientStagingId: 'leaving' })
  add(BEN, { clientStagingId: 'his' }, KEPT)
  // No suggestion has the key 'any', so a request that is let through replies with 0 replaced and
  // changes nothing.
  const accept = (id: string) => queue.acceptSpellingSuggestions({ clientStagingId: asStagingId(id), key: 'any' })
  const release = busy.claim(clientStagingId, 'redo')
  expect(await queue.spellingSuggestions({ clientStagingId })).toMatchObject({ ok: true, busy: true })
  expect(await accept('a')).toMatchObject({ code: 'BUSY' })
  release?.()
  expect(await accept('a')).toEqual({ ok: true, replaced: 0 })
  expect(await accept('new')).toMatchObject({ code: 'BUSY' })
  expect(await accept('summarised')).toEqual({ ok: true, replaced: 0 })
  expect(await accept('leaving')).toMatchObject({ code: 'NOT_LOCAL' })
  expect(await accept('his')).toMatchObject({ code: 'NOT_FOUND' })
  expect(await accept(' ')).toMatchObject({ code: 'INVALID_INPUT' })
})
