/** Shows the row that is being spoken in short phrases which no longer change, for people whom moving words tire. */

import type { Milliseconds } from '../time/durations'
import type { CaptionRow } from './layout'
import { captionTokens, countCaptionTokens, joinCaptionTokens } from './tokens'

/** A word that has not changed for so long mostly stays. */
export const CAPTION_WORD_STABLE_MS = 700
const CAPTION_PHRASE_WORDS = 4
export const CAPTION_PHRASE_WAIT_MS = 1200

interface RowPhrases {
  words: string[]
  /** When each word was first seen in its place. */
  since: Milliseconds[]
  shown: number
  /** Since when words wait to be shown. */
  waitingSince: Milliseconds | null
}

/** By the key of the row. */
export type CaptionPhraseState = ReadonlyMap<string, RowPhrases>

interface Revealed {
  rows: CaptionRow[]
  state: CaptionPhraseState
  /** When more words may be ready. */
  recheckAt: Milliseconds | null
}

export function revealCaptionPhrases(
  previous: CaptionPhraseState | null,
  rows: readonly CaptionRow[],
  now: Milliseconds,
): Revealed {
  const state = new Map<string, RowPhrases>()
  const rechecks: Milliseconds[] = []
  const shownRows = rows.flatMap((row) => {
    const tokens = captionTokens(row.text + row.tail)
    const before = previous?.get(row.key)
    const words = tokens.map(({ t }) => t)
    const since = words.map((word, index) => (before?.words[index] === word ? (before.since[index] ?? now) : now))
    // What a complete row shows stays when more words are added to it.
    if (row.done) {
      state.set(row.key, { words, since, shown: words.length, waitingSince: null })
      return row
    }

    const settledCount = countCaptionTokens(row.text)
    const movingAt = since.findIndex((seenAt, index) => index >= settledCount && now - seenAt < CAPTION_WORD_STABLE_MS)
    const ready = movingAt < 0 ? words.length : movingAt
    if (movingAt >= 0) rechecks.push((since[movingAt] ?? now) + CAPTION_WORD_STABLE_MS)

    let shown = Math.min(before?.shown ?? 0, words.length)
    let waitingSince: Milliseconds | null = null
    if (ready > shown) {
      waitingSince = before?.waitingSince ?? now
      if (ready - shown >= CAPTION_PHRASE_WORDS || now - waitingSince >= CAPTION_PHRASE_WAIT_MS) {
        shown = ready
        waitingSince = null
      } else {
        rechecks.push(waitingSince + CAPTION_PHRASE_WAIT_MS)
      }
    }
    state.set(row.key, { words, since, shown, waitingSince })
    return shown > 0 ? { ...row, text: joinCaptionTokens(tokens.slice(0, shown)), tail: '' } : []
  })
  return { rows: shownRows, state, recheckAt: rechecks.length > 0 ? Math.min(...rechecks) : null }
}
