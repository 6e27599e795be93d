import type { LocalFallbackSummary } from '@bridge/namespaces/transcript'
import { getArrivalTime } from '@main/database/local/audio-paths'
import { getLocalEnrichment } from '@main/database/local/enrichment'
import { getMeetingNotes } from '@main/database/meetings/meeting-notes'
import type { Db } from '@main/database/statements'
import { getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import { findRecordingHere } from '@main/offline/recordings/here'
import { readStagingFile } from '@main/offline/recordings/staging-file'
import type { UserId } from '@shared/ids'
import { localStagingIdOf } from '@shared/recordings/ids'
import type { TranscriptSegment } from '@shared/recordings/transcript'
import { knownSpeakerOf, reconstructTranscriptFromSegments } from '@shared/summary/transcript-text'
import { stagingIdForTranscript } from './resolve-id'

/** The notes, summary and words that this computer holds of a recording, for when the cloud has none. */
export async function resolveLocalFallbackSummary(
  db: Db,
  userId: UserId,
  transcriptId: string,
): Promise<LocalFallbackSummary | null> {
  const stagingId = stagingIdForTranscript(db, userId, transcriptId)
  if (!stagingId) return null
  const notes = getMeetingNotes(db, localStagingIdOf(stagingId))
  const arrivedAt = getArrivalTime(db, userId, transcriptId)
  const sentAt = Math.max(arrivedAt ?? Number.POSITIVE_INFINITY, getMeetingNotes(db, transcriptId)?.updated_at ?? 0)
  const written = {
    enhancedContent: notes?.enhanced_content ?? '',
    originalContent: notes?.raw_content ?? '',
    enrichmentEnhancedContent: getLocalEnrichment(db, stagingId)?.summaryMarkdown ?? '',
  }
  const row = getSyncRowByStagingId(db, userId, stagingId)
  const file = row && (await readStagingFile(row.staging_json_path, stagingId).catch(() => null))
  const transcriptSegments = file?.segments.map(withEffectiveSpeaker) ?? null
  const transcriptText = reconstructTranscriptFromSegments(file?.segments ?? []) || null
  const hasFiles = findRecordingHere(db, userId, stagingId) !== null
  if (!hasFiles && !Object.values(written).some(Boolean)) return null
  return {
    stagingId,
    hasFiles,
    ...written,
    hasLateNotes: notes !== null && notes.updated_at > sentAt,
    transcriptText,
    transcriptSegments,
    originalFilename: row?.source_filename ?? null,
  }
}

function withEffectiveSpeaker({ start, end, text, ...segment }: TranscriptSegment): TranscriptSegment {
  const speaker = knownSpeakerOf(segment)
  return speaker ? { start, end, text, speaker } : { start, end, text }
}
