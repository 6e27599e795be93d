const DEFAULT_MAX_SPEAKERS = 6
export const MOST_SPEAKERS = 10

export function isValidMaxSpeakers(value: unknown): value is number {
  return typeof value === 'number' && Number.isInteger(value) && value >= 1 && value <= MOST_SPEAKERS
}

/** The number can't change during a stream, so a small meeting gets room for somebody who joins late. */
export function computeMaxSpeakers(attendeeCount?: number | null, pickedCount?: number | null): number {
  if (isValidMaxSpeakers(pickedCount)) return pickedCount
  if (!attendeeCount || attendeeCount < 0) return DEFAULT_MAX_SPEAKERS
  return attendeeCount <= 5 ? attendeeCount + 1 : Math.min(MOST_SPEAKERS, attendeeCount)
}
