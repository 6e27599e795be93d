import { UNKNOWN_SPEAKER } from '@shared/speakers/labels'

/** Each stream numbers its turns from 0. A turn's key is its stream's epoch times this, plus that number. */
export const TURN_EPOCH_STRIDE = 100_000

export function turnKey(epoch: number, turnOrder: number): number {
  return epoch * TURN_EPOCH_STRIDE + turnOrder
}

/** The labels that a stream uses before it knows who speaks. */
export function isSpeakerSentinel(label: string): boolean {
  return [UNKNOWN_SPEAKER, 'PENDING'].includes(label.trim().toUpperCase())
}

/** "A" of the first stream and "A" of the fourth are two speakers: `0:A` and `3:A`. */
export function epochSpeakerKey(
  turnOrder: number | null | undefined,
  label: string | null | undefined,
): string | undefined {
  if (!label) return undefined
  if (typeof turnOrder !== 'number' || /^\d+:/.test(label)) return label
  return `${Math.floor(turnOrder / TURN_EPOCH_STRIDE)}:${label}`
}
