/** Finds and replaces terms in segments, and keeps each segment's text and word times in step. */
import { mapInSlices } from '@main/map-in-slices'
import type { TranscriptSegment } from '@shared/recordings/transcript'
import { createMatcher, type VocabularyMatch } from '@shared/text/spelling/matches'
import type { SpellingTerm } from '@shared/text/spelling/terms'
import { replaceInWords } from '@shared/text/spelling/timed-words'

export interface Occurrence extends VocabularyMatch {
  key: string
  segmentIndex: number
}

function suggestionKey(term: string, original: string): string {
  return `${term}|${original.toLowerCase()}`
}

/** Holds the text found, so that an id from before an edit can't pick other words. */
export function occurrenceId({ segmentIndex, start, key }: Occurrence): string {
  return `${segmentIndex}:${start}:${key}`
}

/** In text order. Segments whose words don't spell their text are left out. An hour of speech takes some tenths of a second. */
export async function findAll(segments: TranscriptSegment[], terms: SpellingTerm[]): Promise<Occurrence[]> {
  if (terms.length === 0) return []
  const findMatches = createMatcher(terms)
  const found = await mapInSlices(segments, (segment) =>
    wordsOffset(segment) === null ? [] : findMatches(segment.text),
  )
  return found.flatMap((matches, segmentIndex) =>
    matches.map((match) => ({ ...match, segmentIndex, key: suggestionKey(match.term, match.original) })),
  )
}

/** `chosen` comes from `findAll` over the same segments. Unchanged segments are returned as the same objects. */
export function replaceFound(segments: TranscriptSegment[], chosen: Occurrence[]): TranscriptSegment[] {
  const changed = [...segments]
  // Backwards, so that the earlier offsets stay valid.
  for (const { segmentIndex, start, end, term } of chosen.toReversed()) {
    const segment = changed[segmentIndex]
    if (!segment) continue
    const offset = wordsOffset(segment) ?? 0
    changed[segmentIndex] = {
      ...segment,
      text: segment.text.slice(0, start) + term + segment.text.slice(end),
      ...(segment.words && { words: replaceInWords(segment.words, start + offset, end + offset, term) }),
    }
  }
  return changed
}

/** What to add to a position in the text to get that in the words, laid end to end. Null when they differ. */
function wordsOffset({ text, words }: TranscriptSegment): number | null {
  if (!words?.length) return 0
  const joined = words.map((word) => word.text).join('')
  if (words.some((word) => !word.text) || joined.trim() !== text.trim()) return null
  return joined.search(/\S/) - text.search(/\S/)
}
