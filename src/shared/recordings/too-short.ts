import { isRecord } from '../json'

const MIN_DURATION_SEC = 60
const MIN_WORDS = 40
/** Scripts that are written without spaces: two characters count as a word. */
const UNSPACED_CHARACTER = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}]/gu

/** With a duration of 0, which is unknown, only the words decide. Without a text, words are still to come. */
export function isTooShortToSummarize(text: string | null, durationSec: number): boolean {
  if (durationSec > 0 && durationSec < MIN_DURATION_SEC) return true
  return text !== null && countWords(text) < MIN_WORDS
}

export function countWords(text: string): number {
  const spacedWords = text.match(/\S+/g)?.length ?? 0
  const unspacedWords = Math.round((text.match(UNSPACED_CHARACTER)?.length ?? 0) / 2)
  return Math.max(spacedWords, unspacedWords)
}

export function stagingTooShortToSummarize(staging: { segments?: unknown; durationSeconds?: unknown }): boolean {
  const segments = Array.isArray(staging.segments) ? staging.segments.filter(isRecord) : []
  const text = segments.map(({ text }) => (typeof text === 'string' ? text : '')).join(' ')
  const latestEnd = segments.reduce((latest, { end }) => Math.max(latest, secondsOf(end)), 0)
  return isTooShortToSummarize(text, secondsOf(staging.durationSeconds) || latestEnd)
}

function secondsOf(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : 0
}
