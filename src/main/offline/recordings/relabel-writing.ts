/*
 * Keeps a recording's stored summary and chapters in step with its transcript when speaker letters
 * move. The changed letters are worked out once from the lines before and after, then applied to
 * the summary first and the chapters second. Each is read from the database, relabelled and
 * written back, and a recording that lacks one of them still gets the other updated.
 */
import { getLocalChaptersRow, readLocalChaptersForReader, restoreLocalChaptersRow } from '@main/database/local/chapters'
import { getLocalEnrichment, saveLocalEnrichment } from '@main/database/local/enrichment'
import type { Db } from '@main/database/statements'
import type { StagingId } from '@shared/ids'
import { isRecord } from '@shared/json'
import type { TranscriptSegment } from '@shared/recordings/transcript'
import { findMovedLetters } from '@shared/speakers/carry-names'
import { nameSpeakersInList, type SpeakerNames } from '@shared/speakers/names'

type SpokenLine = Pick<TranscriptSegment, 'start' | 'end' | 'speaker'>

/** A model's texts call the speakers by their letters, so they have to follow when the lines get others. */
export function relabelWriting(db: Db, stagingId: StagingId, before: SpokenLine[], after: SpokenLine[]): void {
  const moved = findMovedLetters(before, after)
  if (Object.keys(moved).length === 0) return
  relabelSummary(db, stagingId, moved)
  const chapters = getLocalChaptersRow(db, stagingId)
  if (!chapters) return
  const relabelled = nameSpeakersInList(readLocalChaptersForReader(db, stagingId), moved)
  // Spreading the row keeps its other columns as they were read.
  restoreLocalChaptersRow(db, stagingId, { ...chapters, chapters_json: JSON.stringify(relabelled) })
}

export function relabelSummary(db: Db, stagingId: StagingId, moved: SpeakerNames): void {
  const summary = getLocalEnrichment(db, stagingId)
  if (!summary) return
  const [relabelled = summary] = nameSpeakersInList([summary], moved)
  // Only records can be relabelled, so an entry that is not one is left out of the saved list.
  const parsedActionItems = nameSpeakersInList(summary.parsedActionItems.filter(isRecord), moved)
  saveLocalEnrichment(db, { ...relabelled, parsedActionItems })
}
