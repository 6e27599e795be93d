import { overlapOf, type TimeSpan, totalLength } from '../time/spans'
import { sameSpeakerLabel, UNKNOWN_SPEAKER } from './labels'
import type { SpeakerNames } from './names'

interface SpokenLine extends TimeSpan {
  speaker?: string
}

/**
 * Moves each name to the label that a later diarization gave most of that speaker's time. Of two names for one label,
 * the longer overlap wins. The result is keyed by the new labels as they stand in `later`.
 */
export function carryLiveSpeakerNames(
  live: SpokenLine[],
  later: SpokenLine[],
  names: SpeakerNames,
  minOverlap = 0.5,
): Record<string, string> {
  const claims = new Map<string, { name: string; overlap: number }>()
  for (const [liveLabel, name] of Object.entries(names)) {
    const spoken = live.filter(({ speaker }) => sameSpeakerLabel(speaker, liveLabel))
    const [best] = [...overlapByLabel(spoken, later)].sort(([, a], [, b]) => b - a)
    if (!best || !name.trim()) continue
    const [label, overlap] = best
    const isEnough = overlap >= totalLength(spoken) * minOverlap && overlap > (claims.get(label)?.overlap ?? 0)
    if (isEnough) claims.set(label, { name: name.trim(), overlap })
  }
  return Object.fromEntries([...claims].map(([label, { name }]) => [label, name]))
}

function overlapByLabel(spoken: TimeSpan[], later: SpokenLine[]): Map<string, number> {
  const seconds = new Map<string, number>()
  for (const line of later) {
    if (!line.speaker || line.speaker === UNKNOWN_SPEAKER) continue
    const overlap = spoken.reduce((sum, span) => sum + overlapOf(span, line), 0)
    seconds.set(line.speaker, (seconds.get(line.speaker) ?? 0) + overlap)
  }
  return seconds
}
