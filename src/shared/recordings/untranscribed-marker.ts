/** The line that stands in a live transcript for sound that could not be decoded. */
import { lengthOf, type TimeSpan } from '../time/spans'

const MARKER = /^\[(\d+) seconds? could not be transcribed\]$/

export function untranscribedMarker(span: TimeSpan): string {
  const seconds = Math.max(1, Math.round(lengthOf(span)))
  return `[${seconds} ${seconds === 1 ? 'second' : 'seconds'} could not be transcribed]`
}

export function isUntranscribedMarker(text: string): boolean {
  return MARKER.test(text.trim())
}

/** Null for any other text. */
export function untranscribedSeconds(text: string): number | null {
  const seconds = MARKER.exec(text.trim())?.[1]
  return seconds === undefined ? null : Number(seconds)
}
