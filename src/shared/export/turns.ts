/** The transcript as a person reads it: what one speaker says on end, with the time at which it begins. */
import { printable, printableLine } from '../text/printable'
import { endsSentence } from '../text/sentences'
import { separatorBetween } from '../text/transcript-find'
import { SECOND, type Seconds } from '../time/durations'
import type { ExportSegment, TranscriptContentForExport } from './content'
import { DEFAULT_TIMESTAMP_INTERVAL, type TimestampInterval } from './options'
import { ENGLISH } from './wording'

export interface Turn {
  /** As it is shown. Empty in a text that has lost its lines. */
  speaker: string
  /** Null in such a text. */
  start: Seconds | null
  text: string
}

export interface TimedTurn extends Turn {
  /** Its start, when it is to be shown. */
  time: Seconds | null
}

const INTERVAL_SECONDS: Partial<Record<string, Seconds>> = { '1m': 60, '5m': 300, '10m': 600 }
const NOBODY = '?'
/** From this length on, a turn ends with its sentence; without punctuation it ends at twice the length. */
const FULL_TURN_CHARACTERS = 700

/** Asked once for each paragraph, in order. Every file and every preview needs a fresh one. */
export function timestampGate(
  interval: TimestampInterval = DEFAULT_TIMESTAMP_INTERVAL,
): (start: Seconds | undefined) => boolean {
  if (interval === 'none') return () => false
  const step = INTERVAL_SECONDS[interval]
  if (!step) return () => true
  let nextMark = 0
  return (asked) => {
    const start = Number.isFinite(asked) ? Number(asked) : 0
    if (start < nextMark) return false
    nextMark = (Math.floor(start / step) + 1) * step
    return true
  }
}

export function turns({ segments, fullText, wording = ENGLISH }: TranscriptContentForExport): Turn[] {
  if (segments.length === 0) return withoutTimes(fullText)
  const unnamed = wording.words.txDetailSpeakerLabel.replace('{label}', NOBODY)
  const found: Turn[] = []
  for (const segment of segments) {
    const [speaker, text] = [nameOf(segment) || unnamed, printableLine(segment.text)]
    const last = found.at(-1)
    if (!text) continue
    if (last?.speaker === speaker && !isFull(last.text)) last.text += separatorBetween(last.text, text) + text
    else found.push({ speaker, start: (segment.start || 0) / SECOND, text })
  }
  return found
}

/** Somebody may speak for an hour on end, which nobody could read, or find a place in, as one paragraph. */
export function isFull(text: string): boolean {
  return text.length >= (endsSentence(text) ? FULL_TURN_CHARACTERS : 2 * FULL_TURN_CHARACTERS)
}

export function nameOf({ speaker }: ExportSegment): string {
  return printableLine(speaker ?? '')
}

function withoutTimes(fullText = ''): Turn[] {
  const paragraphs = printable(fullText)
    .split(/\n\s*\n/)
    .map((text) => text.trim())
  return paragraphs.filter(Boolean).map((text) => ({ speaker: '', start: null, text }))
}

export function timedTurns(content: TranscriptContentForExport, interval?: TimestampInterval): TimedTurn[] {
  const showsTime = timestampGate(interval)
  return turns(content).map((turn) => ({
    ...turn,
    time: turn.start !== null && showsTime(turn.start) ? turn.start : null,
  }))
}
