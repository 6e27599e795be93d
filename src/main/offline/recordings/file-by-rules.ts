/** What files recordings in collections by itself: the account does it with its own, and this computer with the others. */
import { getCachedProjects, setCachedProjects } from '@main/database/cache/cache-entries'
import { getSeriesOfEvent } from '@main/database/cache/calendar-events'
import { addLocalCollectionMembers } from '@main/database/local/collection-members'
import { getLocalTitle } from '@main/database/local/titles'
import { findMeetingSession, listMeetingsOfStagingId } from '@main/database/meetings/meeting-sessions'
import type { Db } from '@main/database/statements'
import { listLocalAndPendingSync } from '@main/database/sync/pending-sync'
import type { Collection, FilingRule } from '@shared/cloud/collections'
import type { StagingId, UserId } from '@shared/ids'
import { nameFromFile } from '@shared/recordings/file-name'
import { matchesRule, newTagsIn } from '@shared/recordings/filing-rules'
import { emitLocalRecordingsChanged } from './changes'

type KeptCollection = Partial<Collection>

/**
 * Files a recording by its title and by the meeting that it is of. Call it only for a new recording or title: whoever
 * takes a recording out of a collection must not find it there again.
 */
export function fileByRules(
  db: Db,
  userId: UserId,
  stagingId: StagingId,
  names: { name: string; earlierName?: string },
): void {
  const tags = newTagsIn(names.name, names.earlierName)
  const facts = { ...names, seriesId: findSeries(db, stagingId) }
  for (const { id, slug, deleted_at: deletedAt, rules = [] } of getCachedProjects(db, userId) as KeptCollection[]) {
    if (!id || deletedAt) continue
    if ((slug && tags.has(slug)) || rules.some((rule) => matchesRule(facts, rule)))
      addLocalCollectionMembers(db, userId, id, [stagingId])
  }
}

/** Keeps the account's collections, and files what a new rule of theirs matches. */
export function keepCollections(db: Db, userId: UserId, collections: KeptCollection[]): void {
  const kept = getCachedProjects(db, userId) as KeptCollection[]
  setCachedProjects(db, userId, collections)
  // Without an earlier list, nobody knows what the person has taken out since a rule was made.
  if (!kept.some(({ rules }) => rules)) return
  const keyOf = (id: string | undefined, { kind, value }: FilingRule) => JSON.stringify([id, kind, value])
  const known = new Set(kept.flatMap(({ id, rules = [] }) => rules.map((rule) => keyOf(id, rule))))
  const changed = collections.flatMap(({ id, deleted_at: deletedAt, rules = [] }) => {
    const added = rules.filter((rule) => !known.has(keyOf(id, rule)))
    return id && !deletedAt && added.length > 0 ? [{ id, added }] : []
  })
  if (changed.length === 0) return
  const recordings = listLocalAndPendingSync(db, userId).map(
    ({ client_staging_id: stagingId, source_filename: file }) => ({
      stagingId,
      name: getLocalTitle(db, stagingId) ?? nameFromFile(file) ?? '',
      seriesId: findSeries(db, stagingId),
    }),
  )
  let filed = 0
  for (const { id, added } of changed) {
    const matching = recordings.filter((recording) => added.some((rule) => matchesRule(recording, rule)))
    const stagingIds = matching.map(({ stagingId }) => stagingId)
    // The rule may have been stopped and be back.
    filed += addLocalCollectionMembers(db, userId, id, stagingIds, { unlessLeft: true })
  }
  if (filed > 0) emitLocalRecordingsChanged()
}

/** Of the calendar, for a meeting that was recorded from it. */
export function findSeries(db: Db, stagingId: StagingId): string | null {
  // One that was recovered after a crash has an id of its own.
  const meeting = findMeetingSession(db, stagingId) ?? listMeetingsOfStagingId(db, stagingId)[0]
  const eventId = meeting?.calendar_event_id
  return eventId ? getSeriesOfEvent(db, eventId) : null
}
