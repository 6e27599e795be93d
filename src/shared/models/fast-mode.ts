/** The default of the Fast/Quality switch for transcription on this computer. */

/** Times real time. */
const QUALITY_MIN_SPEED = 3

export interface FastModeDefault {
  fastMode: boolean
  reason: 'graphics-card' | 'measured-speed' | 'not-capable'
}

export function pickFastModeDefault(computer: {
  graphicsCard: boolean
  measuredSpeed: number | null
}): FastModeDefault {
  if (computer.graphicsCard) return { fastMode: false, reason: 'graphics-card' }
  if ((computer.measuredSpeed ?? 0) >= QUALITY_MIN_SPEED) return { fastMode: false, reason: 'measured-speed' }
  return { fastMode: true, reason: 'not-capable' }
}

/** `picked` is true when the value was chosen for the user, not by them. */
export function resolveFastModeSetting(
  stored: string | null | undefined,
  computed: Pick<FastModeDefault, 'fastMode'> | null,
): { fastMode: boolean; picked: boolean } {
  if (stored === 'true' || stored === 'false') return { fastMode: stored === 'true', picked: false }
  return { fastMode: computed?.fastMode ?? true, picked: computed !== null }
}
