/** Whether a sample of a voice is good enough to recognise the person by. */
import { addTo, cosineSimilarity, unitVector, type Vector } from '../speakers/vectors'
import type { Milliseconds } from '../time/durations'
import { LIVE_SPEAKER_DEFAULTS, type LiveSpeakerParams } from './params'
import type { VoiceSampleCheck } from './types'

/** What the voice worker measured of a sample. */
interface VoiceSampleMeasure {
  /** The voice in all of its speech. Null when that is too short. */
  vector: Vector | null
  voicedMs: Milliseconds
  levelDb: number
  /** The voice in each stretch of its speech. */
  windows: readonly Vector[]
}

export function checkVoiceSample(
  { vector, voicedMs, levelDb, windows }: VoiceSampleMeasure,
  people: readonly { id: string; vector: Vector }[],
  params: LiveSpeakerParams = LIVE_SPEAKER_DEFAULTS,
): VoiceSampleCheck {
  if (!vector || voicedMs < params.sampleMinVoicedMs || levelDb < params.sampleMinLevelDb) {
    return { ok: false, reason: 'too-quiet' }
  }
  const isUnlike = (one: Vector, index: number) =>
    windows.slice(index + 1).some((other) => cosineSimilarity(one, other) < params.twoVoicesCos)
  if (windows.some(isUnlike)) return { ok: false, reason: 'two-voices' }

  let nearest = { id: '', likeness: -1 }
  for (const person of people) {
    const likeness = cosineSimilarity(vector, person.vector)
    if (likeness > nearest.likeness) nearest = { id: person.id, likeness }
  }
  return nearest.likeness >= params.duplicateCos
    ? { ok: false, reason: 'sounds-like', personId: nearest.id }
    : { ok: true }
}

/** For a clip that the person saves as their own voice. `labelCentroid` is the voice that it was taken from. */
export function clipIsOneVoice(windows: readonly Vector[], labelCentroid: Vector | null, minCos: number) {
  const units = windows.map(unitVector).filter((unit) => unit !== null)
  const whole = new Float64Array(units[0]?.length ?? 0)
  for (const unit of units) addTo(whole, unit)
  const labelCos = labelCentroid && units.length > 0 ? cosineSimilarity(whole, labelCentroid) : null
  const isLabel = labelCos === null || labelCos >= minCos

  const disagreeing = units.filter((one) => {
    const agreeing = units.filter((other) => other !== one && cosineSimilarity(one, other) >= minCos)
    return agreeing.length * 2 < units.length - 1
  }).length
  const forgiven = units.length >= 5 ? 1 : 0
  return { ok: disagreeing <= forgiven && isLabel, windows: units.length, disagreeing, labelCos }
}
