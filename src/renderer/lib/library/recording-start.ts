import { parseDate } from '@renderer/lib/dates'
import { isLocalOnlyTranscriptId } from '@shared/recordings/ids'
import { type SourceGroup, sourceGroupOf, startOfRecording } from '@shared/recordings/source'
import type { Seconds } from '@shared/time/durations'
import { localSourceTypeForSurface, type Transcript } from './entries'
import type { RecordingDetail } from './local-detail'

export function recordingStart(savedAt: unknown, duration: Seconds, group: SourceGroup): Date | null {
  const saved = parseDate(savedAt)
  return saved && startOfRecording(saved, duration, group)
}

export function startOfDetail({ createdAt, duration, sourceType, local }: RecordingDetail): Date | null {
  return recordingStart(createdAt, duration + (local?.trimmedTail ?? 0), sourceGroupOf(sourceType))
}

/** A row carries the date of its save. */
export function startOfRow({ id, surface, sourceType, createdAt, duration }: Transcript): Date | null {
  const source = isLocalOnlyTranscriptId(id) ? localSourceTypeForSurface(surface) : sourceType
  return recordingStart(createdAt, duration, sourceGroupOf(source))
}
