/** Dynamic time warping (DTW): whisper's optional, more exact word times. */
import type { Seconds } from '@shared/time/durations'
import type { WhisperWord } from '../transcriber'

export const DTW_SETTING_KEY = 'live_dtw_word_timestamps'
const MAX_DTW_ANCHOR_SHIFT_SEC: Seconds = 2
/** With DTW, a much shorter window crashes the engine. */
export const MIN_DTW_WINDOW_SEC: Seconds = 1

/** Only models whose layers are certain: a preset with more layers than the model has crashes the engine. */
const PRESETS = new Map([
  ['whisper-tiny', 'tiny'],
  ['whisper-tiny.en', 'tiny.en'],
  ['whisper-base', 'base'],
  ['whisper-base.en', 'base.en'],
  ['whisper-small', 'small'],
  ['whisper-small.en', 'small.en'],
  ['whisper-large-v3', 'large.v3'],
  ['whisper-large-v3-turbo', 'large.v3.turbo'],
])

export interface AnchoredWord extends WhisperWord {
  dtwCentiseconds?: number | null
}

export interface DtwCounts {
  applied: number
  missing: number
  implausible: number
}

type DtwDecision = { preset: string; reason: 'enabled' } | { preset: null; reason: 'setting-off' | 'model-unmapped' }

export function decideDtw(setting: string | null | undefined, modelPath: string): DtwDecision {
  if (setting !== 'true') return { preset: null, reason: 'setting-off' }
  const preset = PRESETS.get(modelPath.replace(/^.*[\\/]|\.(?:gguf|bin)$/g, ''))
  return preset ? { preset, reason: 'enabled' } : { preset: null, reason: 'model-unmapped' }
}

/** `-nfa` turns flash attention off, which skips the weights that DTW needs: without it no token gets an anchor. */
export function buildDtwFlags(preset: string | null | undefined): string[] {
  return preset ? ['-dtw', preset, '-nfa'] : []
}

/** The anchor of a token in whisper's JSON, which writes -1 for none. */
export function readDtwCentiseconds(entry: unknown): number | null {
  const anchor = (entry as { t_dtw?: unknown } | null | undefined)?.t_dtw
  return isAnchor(anchor) ? anchor : null
}

/** Moves each word to its anchor and keeps its length. A word without a plausible anchor stays where it is. */
export function applyDtwAnchors(words: AnchoredWord[]): { words: WhisperWord[]; counts: DtwCounts } {
  const counts = { applied: 0, missing: 0, implausible: 0 }
  const anchored = words.map(({ text, start, end, dtwCentiseconds }) => {
    const anchor = isAnchor(dtwCentiseconds) ? dtwCentiseconds / 100 : null
    if (anchor !== null && Math.abs(anchor - start) <= MAX_DTW_ANCHOR_SHIFT_SEC) {
      counts.applied++
      return { text, start: anchor, end: anchor + Math.max(0, end - start) }
    }
    counts[anchor === null ? 'missing' : 'implausible']++
    return { text, start, end }
  })
  return { words: anchored, counts }
}

function isAnchor(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value) && value >= 0
}
