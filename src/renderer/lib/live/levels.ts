export const NO_LEVELS = { audioLevel: 0, micLevel: 0, systemLevel: 0 }

/** So that a quiet room does not redraw the page ten times a second. */
export function roundLevel(level: number): number {
  return Math.round(level * 1000) / 1000
}
