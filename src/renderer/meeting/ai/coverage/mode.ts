/** How often the coverage map looks for topics. It is a preference of this computer. */
import { localStore } from '@renderer/lib/local-store'
import { MINUTE, type Milliseconds } from '@shared/time/durations'
import { useSyncExternalStore } from 'react'

export const COVERAGE_MAP_MODES = ['often', 'standard', 'rarely', 'off'] as const
type CoverageMapMode = (typeof COVERAGE_MAP_MODES)[number]

/**
 * `off` has no interval, so a caller must deal with null before it starts a timer.
 */
const CADENCES = { often: MINUTE, standard: 3 * MINUTE, rarely: 10 * MINUTE, off: null }
const STORAGE_KEY = 'quorvel_coverage_map_mode'
const MODE_CHANGED = 'quorvel:coverage-mode-changed'

export function getCadenceMs(mode: CoverageMapMode): Milliseconds | null {
  return CADENCES[mode]
}

/**
 * A missing or unknown stored value counts as `standard`. The result is a plain string, so React
 * sees no change between two equal reads.
 */
export function getCoverageMapMode(): CoverageMapMode {
  const stored = localStore.read(STORAGE_KEY)
  return COVERAGE_MAP_MODES.find((mode) => mode === stored) ?? 'standard'
}

function setCoverageMapMode(mode: CoverageMapMode): void {
  localStore.write(STORAGE_KEY, mode)
  // Comes after the write, because listeners run during the dispatch and read the store again.
  window.dispatchEvent(new CustomEvent(MODE_CHANGED, { detail: { mode } }))
}

export function useCoverageMapMode(): [mode: CoverageMapMode, setMode: (mode: CoverageMapMode) => void] {
  return [useSyncExternalStore(subscribe, getCoverageMapMode), setCoverageMapMode]
}

/**
 * Declared outside the hook so that it stays the same function; React would subscribe anew on each
 * render otherwise.
 */
function subscribe(onChange: () => void): () => void {
  window.addEventListener(MODE_CHANGED, onChange)
  return () => window.removeEventListener(MODE_CHANGED, onChange)
}
