import type { Seconds } from '@shared/time/durations'
import { type AgreementWord, isPunctuationOnlyToken, normalizeSeamText, spanOf } from './seams'

const FUZZY_SEAM_MAX_HEAD_WORDS = 4
const FUZZY_SEAM_MAX_INSERTIONS = 1
/** More than a word drifts: correcting a cut-off window edge moves the whole phrase. */
const FUZZY_SEAM_MAX_GAP_SEC: Seconds = 2
const FUZZY_SEAM_PRECEDING_LOOKBACK = 3

/**
 * Returns how many words at the front of `head` render the end of `committedTail` again, if not word for word. They
 * end with the anchor, the last committed word. `preceding` is what the same decode heard before `head`.
 */
export function findFuzzySeamOverlap(
  committedTail: readonly AgreementWord[],
  preceding: readonly AgreementWord[],
  head: readonly AgreementWord[],
): number {
  const anchorIndex = committedTail.findLastIndex(({ text }) => !isPunctuationOnlyToken(text))
  const anchor = committedTail[anchorIndex]
  if (!anchor || !head[0] || preceding.length === 0) return 0
  if (spanOf(head[0]).start - spanOf(anchor).end > FUZZY_SEAM_MAX_GAP_SEC) return 0

  const anchorText = normalizeSeamText(anchor.text)
  const headTexts = textsOf(head.slice(0, FUZZY_SEAM_MAX_HEAD_WORDS))
  const position = headTexts.indexOf(anchorText)
  if (position === -1) return 0

  const beforeAnchor = textsOf(committedTail.slice(Math.max(0, anchorIndex - position - 1), anchorIndex))
  const insertions = headTexts.slice(0, position).filter((text) => !text || !beforeAnchor.includes(text))
  if (insertions.length > FUZZY_SEAM_MAX_INSERTIONS) return 0

  const isSaidAgain = textsOf(preceding.slice(-(position + FUZZY_SEAM_PRECEDING_LOOKBACK))).includes(anchorText)
  return isSaidAgain ? 0 : position + 1
}

function textsOf(words: readonly AgreementWord[]): string[] {
  return words.map(({ text }) => normalizeSeamText(text))
}
