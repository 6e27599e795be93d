/** How fast the on-device model writes. */

import { getT } from '@renderer/lib/i18n'
import { SECOND } from '@shared/time/durations'
import { progressWords } from './words'

export const MAX_TOKEN_SAMPLES = 60

const RATE_WINDOW_MS = 30 * SECOND
const RATE_MIN_SPAN_MS = 2 * SECOND

export interface TokenSample {
  at: number
  /** Thought and written so far. */
  tokens: number
}

/** Only changes of the count are kept. A count that falls belongs to a new generation. */
export function appendTokenSample(samples: readonly TokenSample[], sample: TokenSample): readonly TokenSample[] {
  const last = samples.at(-1)
  if (!Number.isFinite(sample.tokens) || !Number.isFinite(sample.at) || sample.tokens === last?.tokens) return samples
  return last && sample.tokens < last.tokens ? [sample] : [...samples, sample].slice(-MAX_TOKEN_SAMPLES)
}

/** Measured up to now, so that the rate of a frozen generation falls towards 0. */
export function tokensPerSecond(samples: readonly TokenSample[], now: number): number | null {
  const recent = samples.filter(({ at }) => at >= now - RATE_WINDOW_MS)
  const first = recent.length >= 2 ? recent[0] : samples.at(-2)
  const last = samples.at(-1)
  if (!first || !last) return null
  const spanMs = Math.max(now, last.at) - first.at
  const gained = last.tokens - first.tokens
  return spanMs < RATE_MIN_SPAN_MS || gained < 0 ? null : (gained * SECOND) / spanMs
}

export function formatTokenRate(rate: number): string {
  const { t, locale } = getT(progressWords)
  const digits = rate > 0 && rate < 10 ? 1 : 0
  const shown = Math.max(0, rate).toLocaleString(locale, {
    minimumFractionDigits: digits,
    maximumFractionDigits: digits,
  })
  return t('activityTokenRate', { rate: shown })
}
