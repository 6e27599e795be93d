import type { StagingTranscript } from '@shared/recordings/transcript'
import type { Seconds } from '@shared/time/durations'

/** A transcript as one text, with the place at which each line begins. */
export interface SpokenText {
  text: string
  lines: { from: number; start: Seconds | null }[]
}

/** As it was heard: a translation may have taken the place of the lines. */
export function readSpokenText({ segments, originalSegments, originalText }: StagingTranscript): SpokenText {
  const heard = originalSegments?.length ? originalSegments : segments
  const spoken: SpokenText = { text: '', lines: [] }
  for (const { text, start } of heard) {
    if (text.trim()) addLine(spoken, text, Number.isFinite(start) ? start : 0)
  }
  if (spoken.lines.length === 0 && originalText?.trim()) addLine(spoken, originalText, null)
  return spoken
}

/** When the words at this place were said. */
export function timeAt({ lines }: SpokenText, place: number): Seconds | null {
  const start = lines.findLast(({ from }) => from <= place)?.start ?? null
  return start === null ? null : Math.max(0, start)
}

function addLine(spoken: SpokenText, text: string, start: Seconds | null): void {
  if (spoken.text) spoken.text += ' '
  spoken.lines.push({ from: spoken.text.length, start })
  spoken.text += text.trim()
}
