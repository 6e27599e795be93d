/** Reads what `whisper-cli` prints while it looks for speech. */
import type { TimeSpan } from '@shared/time/spans'

export function parseVadSegments(output: string): TimeSpan[] {
  const matches = output.matchAll(/VAD segment \d+: start = ([\d.]+), end = ([\d.]+)/g)
  const regions = Array.from(matches, ([, start, end]) => ({ start: Number(start), end: Number(end) }))
  // A number such as 1.2.3 becomes NaN, and a comparison with NaN is false, so malformed spans
  // drop out together with empty and reversed ones.
  return regions.filter(({ start, end }) => Number.isFinite(end) && end > start)
}

export function parseWhisperDetectedLanguage(output: string): string | null {
  return output.match(/auto-detected language: ([a-z]+)/)?.[1] ?? null
}
