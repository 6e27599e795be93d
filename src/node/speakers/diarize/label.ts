/** From what the engine found to the final speaker numbers. */

import { cosineSimilarity } from '@shared/speakers/vectors'
import type { ClusteredSegment, RunResult, WindowResult } from './protocol'
import { type StitchedDiarization, type StitchOptions, stitchWindowDiarizations } from './stitch'

/** The bound when the caller knows none. */
const OFFLINE_MAX_SPEAKERS = 12
const MAX_FIXED_SPEAKERS = 20

interface LabelOptions extends Pick<StitchOptions, 'onLink'> {
  numSpeakers?: number
  maxSpeakers?: number
}

/** A whole number from 1 to 20, or null to let the engine find the number. */
export function validSpeakerCount(value: unknown): number | null {
  const count = wholeCount(value)
  return count !== null && count <= MAX_FIXED_SPEAKERS ? count : null
}

function offlineSpeakerCap(maxSpeakers?: number): number {
  return wholeCount(maxSpeakers) ?? OFFLINE_MAX_SPEAKERS
}

export function labelWindowedDiarization(results: readonly WindowResult[], options: LabelOptions = {}) {
  return label(results, options, { onLink: options.onLink })
}

/** Joins the clusters that the engine split from one voice. */
export function labelSinglePassDiarization(result: RunResult, options: LabelOptions = {}) {
  const window = { index: 0, startSec: 0, endSec: Infinity }
  return label([{ ...result, window }], options, { joinSingleWindow: true })
}

/** Until the bound holds, gives the turns of whoever speaks least to the most alike voice. */
function enforceMaxSpeakersByVoice(stitched: StitchedDiarization, bound: number): ClusteredSegment[] {
  if (stitched.speechSec.size <= bound) return stitched.segments
  const speakers = [...stitched.speechSec].map(([id, speechSec]) => ({
    ids: [id],
    speechSec,
    voice: stitched.centroids.get(id) ?? [],
  }))
  while (speakers.length > Math.max(1, bound)) {
    const least = speakers.sort((a, b) => b.speechSec - a.speechSec).pop()
    if (!least) break
    const likeness = ({ voice }: typeof least) => cosineSimilarity(voice, least.voice)
    const closest = speakers.reduce((best, other) => (likeness(other) > likeness(best) ? other : best))
    closest.ids.push(...least.ids)
    closest.speechSec += least.speechSec
  }
  // Ids follow first appearance, so a group's smallest id gives its place.
  const groups = speakers.map(({ ids }) => ids).sort((a, b) => Math.min(...a) - Math.min(...b))
  const numbers = new Map(groups.flatMap((ids, number) => ids.map((id) => [id, number] as const)))
  return stitched.segments.map((segment) => ({ ...segment, speaker: numbers.get(segment.speaker) ?? 0 }))
}

function label(results: readonly WindowResult[], counts: LabelOptions, options: StitchOptions): ClusteredSegment[] {
  const targetSpeakers = wholeCount(counts.numSpeakers)
  const stitched = stitchWindowDiarizations(results, { ...options, targetSpeakers })
  return enforceMaxSpeakersByVoice(stitched, targetSpeakers ?? offlineSpeakerCap(counts.maxSpeakers))
}

function wholeCount(value: unknown): number | null {
  return typeof value === 'number' && Number.isFinite(value) && value >= 1 ? Math.floor(value) : null
}
