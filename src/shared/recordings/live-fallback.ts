import { isRecord } from '../json'

/** The live preview of a screen recording, which stands in when its full transcription fails. Times are seconds. */
export interface LiveTranscriptFallback {
  segments: { start: number; end: number; text: string }[]
  durationSeconds: number
  language: string | null
}

/** Returns null when no usable segment is left. */
export function sanitizeLiveTranscriptFallback(value: unknown): LiveTranscriptFallback | null {
  if (!isRecord(value) || !Array.isArray(value.segments)) return null
  const segments = value.segments
    .filter(isRecord)
    .flatMap(({ start, end, text }) =>
      isTime(start) && isTime(end) && trimmed(text) ? { start, end: Math.max(start, end), text: trimmed(text) } : [],
    )
    .sort((a, b) => a.start - b.start)
  if (segments.length === 0) return null
  const givenDuration = isTime(value.durationSeconds) ? value.durationSeconds : 0
  return {
    segments,
    durationSeconds: segments.reduce((latest, { end }) => Math.max(latest, end), givenDuration),
    language: trimmed(value.language) || null,
  }
}

function isTime(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value) && value >= 0
}

function trimmed(value: unknown): string {
  return typeof value === 'string' ? value.trim() : ''
}
