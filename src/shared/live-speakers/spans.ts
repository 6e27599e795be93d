/** The letters of the live voices, laid on stretches of the conversation. */
import { bareSpeakerLabel, friendlySpeakerLabel } from '../speakers/labels'
import type { Milliseconds } from '../time/durations'
import type { LiveSpeakerSpan } from './types'

/** How long after a voice fell silent a stretch without a letter still counts as its own. */
export const LABEL_CARRY_MAX_MS: Milliseconds = 1500

export interface SpanLabel {
  label: string | null
  /** The letter will not change any more. */
  decided: boolean
}

/** A to Z, then AA, AB and on. */
export function speakerLabelFor(index: number): string {
  return bareSpeakerLabel(friendlySpeakerLabel(index))
}

/** The letter that covers most of the stretch. `spans` are in time order. */
export function labelForSpan(
  spans: readonly LiveSpeakerSpan[],
  oneEnd: Milliseconds,
  otherEnd: Milliseconds,
  decidedMs: Milliseconds,
): SpanLabel {
  const startMs = Math.min(oneEnd, otherEnd)
  const endMs = Math.max(oneEnd, otherEnd, startMs + 1)
  const overlaps = new Map<string, Milliseconds>()
  for (const { startMs: from, endMs: until, label } of spans) {
    const overlap = Math.min(until, endMs) - Math.max(from, startMs)
    if (label !== null && overlap > 0) overlaps.set(label, (overlaps.get(label) ?? 0) + overlap)
  }
  let [label, longest]: [string | null, Milliseconds] = [null, 0]
  for (const [candidate, overlap] of overlaps) if (overlap > longest) [label, longest] = [candidate, overlap]
  return { label: label ?? carriedLabel(spans, startMs), decided: decidedMs >= endMs }
}

function carriedLabel(spans: readonly LiveSpeakerSpan[], startMs: Milliseconds): string | null {
  const before = spans.findLast((span) => span.label !== null && span.startMs <= startMs)
  return before && startMs - before.endMs <= LABEL_CARRY_MAX_MS ? before.label : null
}

interface TimedWord {
  text: string
  startMs: Milliseconds
  endMs: Milliseconds
}

/** Consecutive words of one voice. A single word between others mostly got its letter from a rough time. */
export function splitWordsByLabel<Word extends TimedWord>(
  words: readonly Word[],
  spans: readonly LiveSpeakerSpan[],
): { label: string | null; words: Word[] }[] {
  const runs: { label: string | null; words: Word[] }[] = []
  for (const word of words) addToRuns(runs, labelForSpan(spans, word.startMs, word.endMs, 0).label, [word])
  const kept: typeof runs = []
  for (const [index, run] of runs.entries()) {
    const [before, after] = [runs[index - 1], runs[index + 1]]
    const isStray = run.words.length === 1 && before && before.label === after?.label
    addToRuns(kept, isStray ? before.label : run.label, run.words)
  }
  return kept
}

function addToRuns<Word>(runs: { label: string | null; words: Word[] }[], label: string | null, words: Word[]) {
  const last = runs.at(-1)
  if (last?.label === label) last.words.push(...words)
  else runs.push({ label, words: [...words] })
}
