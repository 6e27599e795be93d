/** The letters of the live voices, laid on stretches of the conversation. */
import { bareSpeakerLabel, friendlySpeakerLabel } from '../speakers/labels'
import { endsSentence } from '../text/sentences'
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

/** Letters are known to about half a second, so a change of voices near the end of a sentence is there. */
const SENTENCE_REACH_MS: Milliseconds = 1000

/** Consecutive words of one voice. A single word between others mostly got its letter from a rough time. */
export function splitWordsByLabel<Word extends TimedWord>(
  words: readonly Word[],
  spans: readonly LiveSpeakerSpan[],
): { label: string | null; words: Word[] }[] {
  const labels = words.map(({ startMs, endMs }) => labelForSpan(spans, startMs, endMs, 0).label)
  for (let at = 1; at < labels.length - 1; at++) {
    if (labels[at - 1] === labels[at + 1]) labels[at] = labels[at - 1] ?? null
  }
  for (let at = 1; at < labels.length; at++) {
    const [before, after] = [labels[at - 1] ?? null, labels[at] ?? null]
    if (before === after) continue
    const sentence = nearestSentence(words, at)
    if (sentence < at) labels.fill(after, sentence, at)
    else labels.fill(before, at, sentence)
    at = Math.max(at, sentence)
  }
  const runs: { label: string | null; words: Word[] }[] = []
  for (const [at, word] of words.entries()) {
    const label = labels[at] ?? null
    const last = runs.at(-1)
    if (last?.label === label) last.words.push(word)
    else runs.push({ label, words: [word] })
  }
  return runs
}

/** The index of the word that begins the sentence nearest to this one, or `at` when none is near. */
function nearestSentence(words: readonly TimedWord[], at: number): number {
  const startOf = (index: number) => words[index]?.startMs ?? words.at(-1)?.endMs ?? 0
  const distance = (index: number) => Math.abs(startOf(index) - startOf(at))
  const starts = [...words.keys(), words.length].filter(
    (index) => index === 0 || endsSentence(words[index - 1]?.text ?? ''),
  )
  const [nearest = at] = starts.sort((one, other) => distance(one) - distance(other))
  return distance(nearest) <= SENTENCE_REACH_MS ? nearest : at
}
