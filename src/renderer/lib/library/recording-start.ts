import { parseDate } from '@renderer/lib/dates'
import { isLocalOnlyTranscriptId } from '@shared/recordings/ids'
import { isDatedByItsEnd, type SourceGroup, sourceGroupOf } from '@shared/recordings/source'
import { SECOND, type Seconds } from '@shared/time/durations'
import { localSourceTypeForSurface, type Transcript } from './entries'
import type { RecordingDetail } from './local-detail'

export function recordingStart(savedAt: unknown, duration: Seconds, group: SourceGroup): Date | null {
  const saved = parseDate(savedAt)
  const hasLength = Number.isFinite(duration) && duration > 0
  return saved && hasLength && isDatedByItsEnd(group) ? new Date(saved.getTime() - duration * SECOND) : saved
}

export function startOfDetail({ createdAt, duration, sourceType, local }: RecordingDetail): Date | null {
  return recordingStart(createdAt, duration + (local?.trimmedTail ?? 0), sourceGroupOf(sourceType))
}

/** A row carries the date of its save. */
export function startOfRow({ id, surface, sourceType, createdAt, duration }: Transcript): Date | null {
  const source = isLocalOnlyTranscriptId(id) ? localSourceTypeForSurface(surface) : sourceType
  return recordingStart(createdAt, duration, sourceGroupOf(source))
}
