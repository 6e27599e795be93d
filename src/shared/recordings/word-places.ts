import type { TextRange } from '../text/transcript-find'

/**
 * Where the words of a line stand in its text. Engines give them with or without the blanks between them. Null when the
 * words do not spell the text.
 */
export function placeWords(text: string, words: readonly { text: string }[]): TextRange[] | null {
  const places: TextRange[] = []
  let end = 0
  for (const word of words) {
    const spelling = word.text.trim()
    const start = text.indexOf(spelling, end)
    if (start < 0 || text.slice(end, start).trim()) return null
    end = start + spelling.length
    places.push({ start, end })
  }
  return text.slice(end).trim() ? null : places
}
