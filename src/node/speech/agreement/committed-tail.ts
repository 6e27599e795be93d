/**
 * Whisper's word times move by half a second from one decode to the next, which is more than a short word lasts. Judged
 * by time alone, the word after the seam ("not") would be taken for committed audio and lost. The text is the better
 * witness where a decode repeats the committed words.
 */
import type { Seconds } from '@shared/time/durations'
import { endsUnspaced } from '../words/word-rules'
import {
  type AgreementWord,
  countEqualWords,
  isPunctuationOnlyToken,
  MAX_REDECODE_DRIFT_SEC,
  normalizeSeamText,
} from './seams'

/** One equal word may be chance. */
const MIN_MATCHED_WORDS = 2
/** Both decodes may be off, in opposite directions. */
const MAX_DISTANCE_SEC = 2 * MAX_REDECODE_DRIFT_SEC

/**
 * Where a window begins with a pause, whisper may stamp the words after it at the pause's start. The next decode may put
 * them right. Only text tells then.
 */
const MIN_WORDS_AFTER_PAUSE = 3
const MAX_PAUSE_SEC: Seconds = 3

/**
 * When `decoded` renders the last committed words again, returns only what follows them, stamped no earlier than they
 * end. Otherwise returns null, and the time-based rules must judge. All times are on one timeline.
 */
export function skipCommittedTail(
  committed: readonly AgreementWord[],
  decoded: AgreementWord[],
): AgreementWord[] | null {
  const seam = findSeam(committed, decoded)
  if (seam === null) return null
  const committedEnd = Math.max(...committed.map(({ end }) => end))
  return decoded.slice(seam).map(({ text, start, end }) => ({
    text,
    start: Math.max(start, committedEnd),
    end: Math.max(end, committedEnd),
  }))
}

/**
 * In a script without spaces a whole clause is one word. A later decode may join the next one to it, which would then be
 * taken for committed audio. So such a word is split where the committed ones end.
 */
export function splitJoinedClauses(committed: readonly AgreementWord[], decoded: AgreementWord[]): AgreementWord[] {
  return decoded.flatMap((word) => {
    const pieces = [word]
    for (const clause of committed) {
      const joined = pieces.at(-1) ?? word
      if (Math.abs(clause.start - joined.start) <= MAX_DISTANCE_SEC) pieces.splice(-1, 1, ...splitAfter(clause, joined))
    }
    return pieces
  })
}

function splitAfter(clause: AgreementWord, joined: AgreementWord): AgreementWord[] {
  const said = normalizeSeamText(clause.text)
  const at = joined.text.toLowerCase().indexOf(said)
  const rest = joined.text.slice(at + said.length).replace(/^[^\p{L}\p{M}\p{N}]+/u, '')
  const isJoined = endsUnspaced(said) && at !== -1 && isPunctuationOnlyToken(joined.text.slice(0, at)) && rest !== ''
  if (!isJoined) return [joined]
  const end = Math.max(clause.end, joined.start)
  return [
    { text: joined.text.slice(at, at + said.length), start: joined.start, end },
    { text: rest, start: end, end: Math.max(joined.end, end) },
  ]
}

/** The index after the longest match, and of equal ones the nearest: a phrase may be said twice. */
function findSeam(committed: readonly AgreementWord[], decoded: AgreementWord[]): number | null {
  const newestFirst = committed.toReversed()
  const last = newestFirst[0]
  if (!last) return null
  const places = decoded
    .map((word, index) => ({ seam: index + 1, distance: Math.abs(word.start - last.start) }))
    .filter(({ distance }) => distance <= MAX_PAUSE_SEC)
    .map((place) => ({ ...place, matched: countEqualWords(newestFirst, decoded.slice(0, place.seam).reverse()) }))
    .sort((a, b) => b.matched - a.matched || a.distance - b.distance)
  const near = places.find(({ distance }) => distance <= MAX_DISTANCE_SEC)
  if (near && near.matched >= Math.min(MIN_MATCHED_WORDS, committed.length)) return near.seam
  return places.find(({ matched }) => matched >= MIN_WORDS_AFTER_PAUSE)?.seam ?? null
}
