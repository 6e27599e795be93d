/** The line that stands in a live transcript for sound that could not be decoded. */
import { lengthOf, type TimeSpan } from '@shared/time/spans'

export function untranscribedMarker(span: TimeSpan): string {
  const seconds = Math.max(1, Math.round(lengthOf(span)))
  return `[${seconds} ${seconds === 1 ? 'second' : 'seconds'} could not be transcribed]`
}

export function isUntranscribedMarker(text: string): boolean {
  return /^\[\d+ seconds? could not be transcribed\]$/.test(text.trim())
}
