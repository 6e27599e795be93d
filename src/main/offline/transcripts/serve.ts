/** What this computer holds of a transcript that a page knows by its cloud id. */

import { stat } from 'node:fs/promises'
import { type LocalFallbackSummary, transcript } from '@bridge/namespaces/transcript'
import { id } from '@bridge/schemas/common'
import { forUser } from '@main/database/for-user'
import { getArrivalTime } from '@main/database/local/audio-paths'
import { getLocalEnrichment } from '@main/database/local/enrichment'
import { readLateWriting } from '@main/database/local/late-writing'
import { getLocalTranslationOverlay } from '@main/database/local/translation-overlays'
import { listLocalTranslations } from '@main/database/local/translations'
import { getMeetingNotes } from '@main/database/meetings/meeting-notes'
import type { Db } from '@main/database/statements'
import { getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import { findTranscriptMedia } from '@main/offline/recordings/audio/find-media'
import { mediaTypeOf } from '@main/offline/recordings/audio/media-type'
import { findRecordingHere } from '@main/offline/recordings/here'
import { readStagingFile } from '@main/offline/recordings/staging-file'
import { okReply, valueOr } from '@main/replies'
import { serve } from '@main/serve'
import type { UserId } from '@shared/ids'
import { localStagingIdOf } from '@shared/recordings/ids'
import type { TranscriptSegment } from '@shared/recordings/transcript'
import { lenientArray } from '@shared/schemas'
import { knownSpeakerOf, reconstructTranscriptFromSegments } from '@shared/summary/transcript-text'
import * as z from 'zod'
import { resolveTranscriptId, stagingIdForTranscript, UNKNOWN_ID } from './resolve-id'

const MAX_RECORDING_IDS = 10
const NO_TRANSCRIPT_ID = 'serverTranscriptId is required'

const serverTranscriptId = z.string(NO_TRANSCRIPT_ID).min(1, NO_TRANSCRIPT_ID)
const recordingIds = lenientArray(id)
  .catch([])
  .transform((ids) => ids.slice(0, MAX_RECORDING_IDS))
  .refine((ids) => ids.length > 0, 'recordingIds is required')

/** The `ok` replies reject on a database error: "nothing is here" would be wrong. */
export function startLocalTranscripts(): void {
  serve(transcript, {
    hasLocalAudio: { args: [serverTranscriptId], run: okReply(forUser(probeLocalAudioForTranscript)) },
    getTranslationOverlay: {
      args: [serverTranscriptId],
      run: okReply(forUser((db, userId, id) => ({ overlay: getLocalTranslationOverlay(db, userId, id) }))),
    },
    listLocalTranslations: {
      args: [recordingIds],
      run: okReply(
        forUser((db, userId, ids) => {
          // A recording of this computer keeps its translations under its staging id, also once the cloud has it.
          const stagingIds = ids.flatMap((id) => stagingIdForTranscript(db, userId, id) ?? [])
          return { translations: listLocalTranslations(db, userId, [...ids, ...stagingIds]) }
        }),
      ),
    },
    resolveTranscriptId: { args: [id], run: valueOr(UNKNOWN_ID, forUser(resolveTranscriptId)) },
    getLateWriting: { args: [id], run: valueOr(null, forUser(readLateWriting)) },
    getLocalFallbackSummary: { args: [id], run: valueOr(null, forUser(resolveLocalFallbackSummary)) },
  })
}

/** Whether the sound of a cloud transcript can be played from this computer. */
async function probeLocalAudioForTranscript(
  db: Db,
  userId: UserId,
  serverTranscriptId: string,
): Promise<{ hasLocal: boolean; mimeType?: string; sizeBytes?: number }> {
  const path = findTranscriptMedia(db, userId, serverTranscriptId)
  if (!path) return { hasLocal: false }
  const file = await stat(path).catch(() => null)
  return { hasLocal: true, mimeType: await mediaTypeOf(path), sizeBytes: file?.size }
}

/** The notes, summary and words that this computer holds of a recording, for when the cloud has none. */
async function resolveLocalFallbackSummary(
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
