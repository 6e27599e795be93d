/** A quiet room lights no bar, and speech about two thirds of them. */
const VU_MIN_DB = -55
const VU_MAX_DB = -10

/** From an RMS to the share of a meter that is lit, both from 0 to 1. */
export function scaleLevelForDisplay(level: number): number {
  if (!(level > 0)) return 0
  return Math.min(1, Math.max(0, (20 * Math.log10(level) - VU_MIN_DB) / (VU_MAX_DB - VU_MIN_DB)))
}
