import { escapePattern } from '@shared/text/escape-pattern'
import { foldForSearch } from '@shared/text/search'

interface HighlightPart {
  text: string
  /** It is one of the words that were searched for. */
  hit: boolean
}

const MIN_TERM_CHARS = 2

/** A text with the words in it that were searched for. */
export function Marked({ text, terms }: { text: string; terms: readonly string[] }) {
  let place = 0
  return highlightParts(text, terms).map((part) => {
    const key = place
    place += part.text.length
    return part.hit ? (
      <mark key={key} className="bg-transparent font-strong text-acctx">
        {part.text}
      </mark>
    ) : (
      part.text
    )
  })
}

/** Whatever the case and the accents. Of terms that begin at the same place the longest counts. */
function highlightParts(text: string, terms: readonly string[]): HighlightPart[] {
  if (!text) return []
  const words = terms
    .map((term) => foldForSearch(term.trim()))
    .filter((term) => term.length >= MIN_TERM_CHARS)
    .sort((a, b) => b.length - a.length)
    .map(escapePattern)
  if (words.length === 0) return [{ text, hit: false }]
  const parts: HighlightPart[] = []
  let end = 0
  // Folding keeps every character in its place.
  for (const { 0: found, index } of foldForSearch(text).matchAll(new RegExp(words.join('|'), 'g'))) {
    if (index > end) parts.push({ text: text.slice(end, index), hit: false })
    end = index + found.length
    parts.push({ text: text.slice(index, end), hit: true })
  }
  if (end < text.length) parts.push({ text: text.slice(end), hit: false })
  return parts
}
