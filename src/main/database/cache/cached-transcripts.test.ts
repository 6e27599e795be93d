import { asUserId } from '@shared/ids'
import { ADA, BEN, memoryDatabase } from '@test/fixtures/database'
import { expect, test } from 'vitest'
import {
  deleteCachedTranscript,
  getCachedTranscriptDetail,
  getCachedTranscripts,
  patchCachedTranscriptTranslatedTo,
  upsertAndPruneTranscripts,
  upsertTranscriptDetail,
} from './cached-transcripts'
import { searchTranscripts } from './transcript-search'

function withAdasTranscript() {
  const db = memoryDatabase()
  upsertAndPruneTranscripts(db, ADA, [{ id: 'hers' }])
  upsertTranscriptDetail(db, ADA, 'hers', { text: 'secret' })
  return db
}

test.each([BEN, asUserId('')])(
  "even before the purge, '%s' can do nothing with another user's transcript",
  (userId) => {
    const db = withAdasTranscript()
    upsertAndPruneTranscripts(db, userId, [{ id: 'his' }])
    upsertTranscriptDetail(db, userId, 'hers', { text: 'forged' })
    expect(getCachedTranscripts(db, userId)).not.toContainEqual({ id: 'hers' })
    expect(getCachedTranscriptDetail(db, userId, 'hers')).toBeNull()
    expect(searchTranscripts(db, userId, 'secret')).toEqual([])
    expect(patchCachedTranscriptTranslatedTo(db, userId, 'hers', 'de')).toBe(false)
    expect(deleteCachedTranscript(db, userId, 'hers')).toBe(0)

    expect(getCachedTranscripts(db, ADA)).toEqual([{ id: 'hers' }])
    expect(getCachedTranscriptDetail(db, ADA, 'hers')).toEqual({ text: 'secret' })
  },
)

test('listing the same id does not bring the detail that another user loaded', () => {
  const db = withAdasTranscript()
  upsertAndPruneTranscripts(db, BEN, [{ id: 'hers' }])
  expect([getCachedTranscriptDetail(db, BEN, 'hers'), searchTranscripts(db, BEN, 'secret')]).toEqual([null, []])
})
