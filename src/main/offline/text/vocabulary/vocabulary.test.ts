/*
 * Follows vocabulary terms from the settings to the transcript they correct. The first tests cover
 * the reading of terms and the correction of a plain text. The later ones build small transcripts
 * and check both ways of changing them: suggestions that the reader accepts or dismisses, and
 * confident spellings that are written unasked and can be undone. The last one goes through a
 * stored recording and reads its file back.
 */
import { writeSetting } from '@main/database/settings'
import { readStagingFile } from '@main/offline/recordings/staging-file'
import { asStagingId } from '@shared/ids'
import type { StagingTranscript } from '@shared/recordings/transcript'
import { combineSpellingTerms, type SpellingTerm } from '@shared/text/spelling/terms'
import { ADA } from '@test/fixtures/database'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { expect, test } from 'vitest'
import { applyVocabularySpellings } from './apply-spellings'
import {
  applyConfidentSpellings,
  applyVocabularyToStagingFile,
  readAutoApplied,
  undoAutoSpellings,
} from './auto-applied'
import { acceptSpellingSuggestions, dismissSpellingSuggestion, findSpellingSuggestions } from './suggestions'
import { readSpellingTerms } from './terms'

/**
 * Passed as the second list, so these count as pack words, while the plain strings in the tests
 * stand for typed terms.
 */
const pack = (...words: string[]) => combineSpellingTerms([], words)

/** Each word lasts a second. */
function transcript(...lines: string[]): StagingTranscript {
  // Words carry their leading space, so joining them gives the text back with one space in front.
  // Every line starts at second 0.
  const segments = lines.map((text) => {
    const words = text.split(' ').map((word, start) => ({ text: ` ${word}`, start, end: start + 1 }))
    return { text, words, start: 0, end: words.length }
  })
  return { clientStagingId: asStagingId('talk'), segments }
}

test('reads tidy terms from the settings, the typed ones first and at most 200 of them', () => {
  const { db } = setUpStoredData()
  const many = Array.from({ length: 250 }, (_, index) => `term${index}`)
  // Only "Quorvel" and "Ana Silva" survive from the entries before `many`: the others are a
  // repeat, blank, not a string, or 61 characters long.
  const typed = [' Quorvel ', 'quorvel', '', 7, 'Ana   Silva', null, 'x'.repeat(61), ...many]
  writeSetting(db, 'custom_vocabulary', JSON.stringify(typed))
  writeSetting(db, 'term_pack_vocabulary', '["QUORVEL", "Helm"]')
  // 2 typed terms and 198 of `many` fill the 200 places. The pack's "QUORVEL" is missing because
  // the typed spelling already covers it, and "Helm" comes on top of the 200.
  expect(readSpellingTerms(db)).toEqual(['Quorvel', 'Ana Silva', ...many.slice(0, 198), ...pack('Helm')])
  // Broken JSON costs the pack its words but leaves the 200 typed terms.
  writeSetting(db, 'term_pack_vocabulary', '["Helm"')
  expect(readSpellingTerms(db)).toHaveLength(200)
})

// A row without a third value expects its text back unchanged. Several rows come in pairs that
// show a limit: a pack word corrects "Sales Force" but leaves "sales force", and "super base" is
// joined but "super. Base" is not.
test.each<[SpellingTerm[], string, string?]>([
  [['Supabase'], 'Superbase, or super base?', 'Supabase, or Supabase?'],
  [['Node.js', 'GitHub'], 'node js on Git-Hub', 'Node.js on GitHub'],
  [['Ana', 'Ana Silva'], 'ask ana silver, ana', 'ask Ana Silva, Ana'],
  [['Katrin'], 'Kathrin is here. Ask Kathrin.', 'Kathrin is here. Ask Katrin.'],
  [['Supabase'], 'It was super. Base camp is next.'],
  [['kubectl'], 'Kubectl works.'],
  [['Marc'], 'on your Mark'],
  [['Christina', 'Christine'], 'ask Christine and Christina'],
  [['Christina', 'Christine'], 'ask christine', 'ask Christine'],
  [['Vertex AI'], 'on Vertex AI or vertex ai', 'on Vertex AI or Vertex AI'],
  [['vertex ai', 'Stability AI'], 'on Vertex AI or Stabilaty AI'],
  [['.NET', 'Disney+', 'Socket.IO'], '.NET, Disney+ and Socket.IO'],
  [['Disney+'], 'on disney', 'on Disney+'],
  [pack('Salesforce', 'Supabase'), 'our sales force likes salesforce and superbase'],
  [pack('Salesforce', 'Supabase'), 'Sales Force and Superbase', 'Salesforce and Supabase'],
])('with %j, corrects %j', async (terms, text, corrected = text) => {
  expect((await applyVocabularySpellings(text, terms)).text).toBe(corrected)
})

test('hears the pack words that a text mentions', async () => {
  const text = 'We moved to Superbase. Kubernetes runs it, and salesforce is next.'
  const { relevantTerms } = await applyVocabularySpellings(text, [
    'Kubernetes',
    ...pack('Terraform', 'Salesforce', 'Supabase', 'Jira'),
  ])
  // "Superbase" counts as a mention of Supabase although it is misspelt. Terraform and Jira don't
  // occur, so they are left out.
  expect(relevantTerms).toEqual(['Kubernetes', 'Salesforce', 'Supabase'])
})

test('groups suggestions, and accepts one occurrence without moving the other words', async () => {
  const staging = transcript('Try super base now, Super Base.', 'ana agrees')
  // The words of this segment disagree with its text. The count of 2 below shows that its "super
  // base" is not offered.
  staging.segments.push({ start: 9, end: 10, text: 'super base', words: [{ text: 'other', start: 9, end: 10 }] })
  const terms = ['Ana', 'Supabase']
  const [group, ...others] = await findSpellingSuggestions(staging, terms)
  const { key = '', occurrences = [] } = group ?? {}
  // Supabase comes first with 2 occurrences against 1, although "Ana" leads the list of terms.
  expect([group, ...others]).toMatchObject([{ from: 'super base', to: 'Supabase', count: 2 }, { to: 'Ana' }])
  expect(await findSpellingSuggestions(dismissSpellingSuggestion(staging, key), terms)).toEqual(others)

  const ids = occurrences.slice(0, 1).map(({ id }) => id)
  const accepted = (await acceptSpellingSuggestions(staging, terms, { ids })).staging
  // Skips the words at 1 and 2, "super" and "base", which the accepted spelling merges into a
  // single word from second 1 to 3.
  const [first, , , ...rest] = staging.segments[0]?.words ?? []
  expect(accepted.segments[0]).toMatchObject({
    text: 'Try Supabase now, Super Base.',
    words: [first, { text: ' Supabase', start: 1, end: 3 }, ...rest],
  })
  // The accepted place no longer matches, so its old id finds nothing to replace.
  expect((await acceptSpellingSuggestions(accepted, terms, { ids })).replaced).toBe(0)
  expect((await acceptSpellingSuggestions(staging, terms, {})).replaced).toBe(0)
  const [all] = (await acceptSpellingSuggestions(staging, terms, { key })).staging.segments
  // The full stop after the second occurrence outlives the replacement.
  expect(all?.words?.map(({ text }) => text).join('')).toBe(' Try Supabase now, Supabase.')
})

test('applies only confident spellings, and undoes them except in a line that was edited since', async () => {
  const staging = transcript('We use Superbase and github.', 'Cut Jones some slack on Superbase.')
  // Slack and Jonas are offered as terms, but "slack" and "Jones" must stay as they are.
  const once = (await applyConfidentSpellings(staging, ['Supabase', 'Slack', 'Jonas'])).staging
  // A second pass over the result of the first: its changes must add to the record, not replace
  // it.
  const fixed = (await applyConfidentSpellings(once, ['GitHub'])).staging
  expect(fixed.segments.map(({ text }) => text)).toEqual([
    'We use Supabase and GitHub.',
    'Cut Jones some slack on Supabase.',
  ])
  // Two times Superbase and once github make 3, and undoing them gives back a transcript equal to
  // the first one.
  expect(undoAutoSpellings(fixed)).toEqual({ staging, restored: 3 })

  // The first line loses its corrections to an edit, which leaves one Superbase to report and to
  // undo. The edited line itself must survive the undo.
  const edited = { ...fixed, segments: fixed.segments.with(0, { start: 0, end: 1, text: 'Mine.' }) }
  expect(readAutoApplied(edited)).toEqual([{ from: 'Superbase', to: 'Supabase', count: 1 }])
  expect(undoAutoSpellings(edited).staging.segments).toEqual([edited.segments[0], staging.segments[1]])
})

// Part of a term is not enough to write all of it, and a name must not be found inside a
// contraction.
test.each([
  ['Vertex AI', 'We asked Vertex.'],
  ['Don', "I don't know."],
  ['Haven', "We haven't met."],
])('does not write %j into %j without asking', async (term, text) => {
  expect((await applyConfidentSpellings(transcript(text), [term])).replaced).toBe(0)
})

test.each([true, false])('writes into the file only while it is ours: %s', async (isOurs) => {
  const { db, userDataDir } = setUpStoredData()
  const staging = transcript('On Superbase')
  const { clientStagingId } = staging
  const stagingJsonPath = addLocalRecording(db, userDataDir, ADA, staging).jsonPath
  const request = { clientStagingId, stagingJsonPath, terms: ['Supabase'], stillOurs: () => isOurs }
  // The result is the number of replacements: 1 when the file is ours, 0 when `stillOurs` says no
  // and the file keeps its text.
  expect(await applyVocabularyToStagingFile(request)).toBe(Number(isOurs))
  const { segments } = await readStagingFile(stagingJsonPath, clientStagingId)
  expect(segments[0]?.text).toBe(isOurs ? 'On Supabase' : 'On Superbase')
})
