/** What fits beside the player of the screen editor. */
import type { Seconds } from '@shared/time/durations'

/** Widths are those of the editor, not of the window. */
const SCREEN_EDITOR_WIDE_FROM = 1600
const THREE_COLUMNS_FROM = 2200

/** A line is marked a little early, as it is heard before it is read. */
const LINE_LEAD: Seconds = 0.25

export interface ScreenEditorTranscriptLine {
  start: Seconds
  text: string
}

export function screenEditorWide(width: number): boolean {
  return width >= SCREEN_EDITOR_WIDE_FROM
}

export function screenshotColumns(width: number): 1 | 2 | 3 {
  if (!screenEditorWide(width)) return 1
  return width < THREE_COLUMNS_FROM ? 2 : 3
}

/** The line that is being said, or -1 before the first. */
export function activeLineIndex(lines: readonly ScreenEditorTranscriptLine[], time: Seconds): number {
  return lines.findLastIndex(({ start }) => start <= time + LINE_LEAD)
}
