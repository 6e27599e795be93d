/*
 * Checks the local database modules for chapters, enrichments, action items, translations,
 * overlays and audio paths by writing through their functions and reading back what a page would
 * get. Each test that needs a database asks for its own, and its steps build on each other, so
 * their order matters. The table at the end needs no database, since it only takes an id out of a
 * path.
 */
import { asStagingId } from '@shared/ids'
import { ADA, BEN, memoryDatabase } from '@test/fixtures/database'
import { expect, test } from 'vitest'
import { keepItemChanges, listLocalActionItems, readLocalActionItems, updateLocalActionItem } from './action-items'
import { findSyncedTranscriptIdForStagingId, stagingIdFromLocalAudioPath, upsertLocalAudioPath } from './audio-paths'
import { getLocalChaptersRow, readLocalChaptersForReader, restoreLocalChaptersRow, saveLocalChapters } from './chapters'
import { getLocalEnrichment, saveLocalEnrichment } from './enrichment'
import { getLocalTranslationOverlay, upsertLocalTranslationOverlay } from './translation-overlays'
import {
  keepLegacyTranslation,
  listLocalTranslationRawRows,
  listLocalTranslations,
  replaceLocalTranslationRows,
  upsertLocalTranslation,
} from './translations'

const STAGING_ID = asStagingId('a')

test('chapters are read without what is no chapter, and can be put back as they were', () => {
  const db = memoryDatabase()
  const chapter = { start: 0, end: 60, headline: 'Welcome' }
  // The cast lets in an entry with neither end nor headline. It must not come back on reading,
  // while the good one gains an empty summary.
  saveLocalChapters(db, {
    stagingId: STAGING_ID,
    chapters: [chapter, { start: 1 } as never],
    generatedAt: 1,
    modelId: 'm',
  })
  const saved = getLocalChaptersRow(db, STAGING_ID)
  // JSON that is no list and a missing row both read as no chapters. Putting the saved row back
  // afterwards has to undo both.
  for (const other of [{ chapters_json: '{}' }, null]) {
    restoreLocalChaptersRow(db, STAGING_ID, other)
    expect(readLocalChaptersForReader(db, STAGING_ID)).toEqual([])
  }
  restoreLocalChaptersRow(db, STAGING_ID, saved)
  expect(readLocalChaptersForReader(db, STAGING_ID)).toEqual([{ ...chapter, summary: '' }])
})

test('a new enrichment leaves nothing of the last one', () => {
  const db = memoryDatabase()
  const contextUsage = { promptTokens: 1, contextTokens: 2, droppedTokens: 3, truncated: true }
  const first = { stagingId: STAGING_ID, summaryMarkdown: 'Old', topicTags: ['x'], syncedToCloudAt: 1, contextUsage }
  saveLocalEnrichment(db, first)
  expect(getLocalEnrichment(db, STAGING_ID)).toMatchObject(first)
  // Fields left out here must fall back to their empty values, not keep those of the first save.
  saveLocalEnrichment(db, { stagingId: STAGING_ID, summaryMarkdown: 'New' })
  expect(getLocalEnrichment(db, STAGING_ID)).toMatchObject({ topicTags: [], syncedToCloudAt: null, contextUsage: null })
})

test('an action item is changed only while its place still holds what the page read', () => {
  const db = memoryDatabase()
  // Keys count only the usable items: 'junk' is skipped, so B, third in the list, is local-1 and
  // local-2 does not exist. The owner TBD reads as nobody, and 'yes' does not count as done.
  const parsedActionItems = [{ action: 'A', owner: ' TBD ', priority: 'High' }, 'junk', { action: 'B', done: 'yes' }]
  expect(readLocalActionItems(parsedActionItems)).toMatchObject([
    { key: 'local-0', owner: '' },
    { key: 'local-1', done: false },
  ])
  // The spaces around B must not matter, as the stored action has none.
  const tick = (key: string) =>
    updateLocalActionItem(db, { stagingId: STAGING_ID, key, expectedAction: ' B ', patch: { done: true } })
  // Nothing is saved for this recording yet. The same call succeeds further down.
  expect(tick('local-1')).toMatchObject({ code: 'NOT_FOUND' })
  saveLocalEnrichment(db, { stagingId: STAGING_ID, parsedActionItems })
  // The first key holds A instead of B, the second lies past the end; both are refused alike.
  expect(['local-0', 'local-2'].map(tick)).toMatchObject([{ code: 'ITEMS_CHANGED' }, { code: 'ITEMS_CHANGED' }])
  expect(tick('local-1')).toMatchObject({ ok: true, item: { key: 'local-1', done: true } })
  expect(getLocalEnrichment(db, STAGING_ID)?.parsedActionItems).toEqual([
    { action: 'A', owner: '', due: '', done: false, priority: 'High' },
    { action: 'B', owner: '', due: '', done: true },
  ])
})

test('where two people have the same task, what was changed of one stays with that one in a new summary', () => {
  const db = memoryDatabase()
  const parsedActionItems = ['Anna', 'Ben'].map((owner) => ({ action: 'Send feedback', owner }))
  saveLocalEnrichment(db, { stagingId: STAGING_ID, parsedActionItems })
  const change = { stagingId: STAGING_ID, expectedAction: 'Send feedback' }
  updateLocalActionItem(db, { ...change, key: 'local-0', patch: { done: true } })
  updateLocalActionItem(db, { ...change, key: 'local-1', patch: { owner: 'Benno' } })
  // Taken before the next save, which replaces the items together with their changes.
  const earlier = listLocalActionItems(db, STAGING_ID)
  // Reversed, Ben's task takes the place local-0 that Anna's had, so neither place nor action
  // tells them apart. The new summary says Ben, not Benno, so the match has to rest on the owner
  // from before the change.
  saveLocalEnrichment(db, { stagingId: STAGING_ID, parsedActionItems: parsedActionItems.toReversed() })
  keepItemChanges(db, STAGING_ID, earlier)
  expect(listLocalActionItems(db, STAGING_ID)).toMatchObject([
    { owner: 'Benno', done: false },
    { owner: 'Anna', done: true },
  ])
})

test("each language has its latest text and its first time, over all of a recording's ids and for its user alone", () => {
  const db = memoryDatabase()
  const translate = (recordingId: string, language: string, translatedText: string, now: number) =>
    upsertLocalTranslation(db, ADA, { recordingId, language, translatedText, now })
  // The spellings of a language count as one. German is written at 1 under one id and at 3 under
  // the other, which gives 'Dann', created at 1 and updated at 3.
  translate('staging', 'de', 'Erst', 1)
  translate('staging', 'pt_BR', 'Olá', 2)
  translate('staging', 'PT-br', 'Oi', 5)
  translate('cloud', 'DE', 'Dann', 3)
  // Neither 'auto' as a language nor an empty text is stored.
  expect([translate('cloud', 'auto', 'x', 4), translate('cloud', 'fr', '', 4)]).toEqual([false, false])
  expect(keepLegacyTranslation(db, ADA, { recordingId: 'cloud', language: 'de', translatedText: 'Alt' })).toBe(false)
  // Clearing the same recording for BEN must leave ADA's 'Dann' in place.
  replaceLocalTranslationRows(db, BEN, 'cloud', [])
  // Writing back the rows just read must keep their times, or the first times 1 and 2 would be
  // lost.
  replaceLocalTranslationRows(db, ADA, 'staging', listLocalTranslationRawRows(db, ADA, 'staging'))

  expect(listLocalTranslations(db, ADA, ['cloud', 'staging'])).toMatchObject([
    { language: 'de', translatedText: 'Dann', createdAt: 1, updatedAt: 3 },
    { language: 'pt-br', translatedText: 'Oi', createdAt: 2 },
  ])
  expect(listLocalTranslations(db, BEN, ['cloud', 'staging'])).toEqual([])
})

test('two accounts that share a transcript each keep their own overlay and audio', () => {
  const db = memoryDatabase()
  const overlay = {
    translatedSegments: [{ text: 'Hallo' }],
    translatedText: null,
    originalText: null,
    translatedTo: 'de',
  }
  upsertLocalTranslationOverlay(db, ADA, 't', overlay)
  for (const userId of [ADA, BEN]) upsertLocalAudioPath(db, userId, 't', `/staging/${userId}.wav`)
  expect([ADA, BEN].map((userId) => getLocalTranslationOverlay(db, userId, 't'))).toEqual([overlay, null])
  // The file names are the user ids, so each id leads to one user's audio. Asked for ADA, BEN's id
  // finds nothing, although his file belongs to the same transcript.
  expect([ADA, BEN, 'user'].map((id) => findSyncedTranscriptIdForStagingId(db, ADA, asStagingId(id)))).toEqual([
    't',
    null,
    null,
  ])

  // Valid JSON that is not a list makes the whole overlay read as absent.
  db.exec("UPDATE local_translation_overlays SET translated_segments = '{}'")
  expect(getLocalTranslationOverlay(db, ADA, 't')).toBeNull()
})

// Backslashes separate folders too. The ending goes, and a .screen before it, but a name that is
// nothing except .screen stays whole.
test.each([
  ['C:\\Users\\x\\offline-staging\\stage-gone.webm', 'stage-gone'],
  ['/s/a.screen.webm', 'a'],
  ['/s/.screen', '.screen'],
  ['/s/', null],
])('the staging id of %s is %s', (path, id) => {
  expect(stagingIdFromLocalAudioPath(path)).toBe(id)
})
