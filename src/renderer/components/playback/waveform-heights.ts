export const BARS = 120
const LOWEST_BAR = 6
export const HIGHEST_BAR = 25

/** Decoration: bars that always look the same for the same recording. No sound is read for them. */
export function waveformHeights(seed: string, count = BARS): number[] {
  let hash = 2166136261
  for (let index = 0; index < seed.length; index++) hash = Math.imul(hash ^ seed.charCodeAt(index), 16777619)
  return Array.from({ length: count }, () => {
    hash ^= hash << 13
    hash ^= hash >>> 17
    hash ^= hash << 5
    return LOWEST_BAR + (Math.abs(hash) % (HIGHEST_BAR - LOWEST_BAR + 1))
  })
}
