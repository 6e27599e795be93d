/*
 * Estimates how long a post-processing job takes and finds the audio length that the estimate
 * needs. The length comes from the recording's sync row or else from the cached transcript, and it
 * matters only when the toggles ask for a translation.
 */
import { getCachedTranscript } from '@main/database/cache/cached-transcripts'
import type { Db } from '@main/database/statements'
import { getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import { asStagingId, type UserId } from '@shared/ids'
import { stagingIdOf } from '@shared/recordings/ids'
import type { Seconds } from '@shared/time/durations'
import { readToggles } from './toggles-json'

const POST_PROCESSING_BASE_ETA_SECONDS: Seconds = 30
/** What a model of medium size needs on a computer without a fast graphics card. */
const POST_PROCESSING_TRANSLATE_ETA_PER_AUDIO_MIN_SECONDS: Seconds = 15

export function computeEtaSeconds(togglesJson: string, audioDurationSeconds: Seconds): Seconds {
  // A negative length counts as zero. With translation, 90 seconds are 1.5 minutes, so the result
  // is 30 + 22.5, rounded up to 53; without it, the result is 30 for audio of any length.
  const minutes = togglesIncludeTranslation(togglesJson) ? Math.max(0, audioDurationSeconds) / 60 : 0
  return Math.ceil(POST_PROCESSING_BASE_ETA_SECONDS + minutes * POST_PROCESSING_TRANSLATE_ETA_PER_AUDIO_MIN_SECONDS)
}

function togglesIncludeTranslation(togglesJson: string): boolean {
  return readToggles(togglesJson).includes('translation')
}

/** Null when this computer does not know how long the recording is. */
export function resolveAudioDurationSeconds(db: Db, userId: UserId, transcriptId: string): Seconds | null {
  const row = getSyncRowByStagingId(db, userId, stagingIdOf(transcriptId) ?? asStagingId(transcriptId))
  // A sync row decides even when it holds no duration; the cache is not asked then.
  const duration = row ? row.duration_seconds : getCachedTranscript(db, userId, transcriptId)?.duration
  return typeof duration === 'number' && Number.isFinite(duration) && duration >= 0 ? duration : null
}
