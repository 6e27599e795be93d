import { lineText, type TranscriptLayout } from '@renderer/lib/reader/transcript-lines'
import { buildFindRegex } from '@shared/text/transcript-find'
import { lineId } from '../use-follow-along'

export interface LineMatch {
  line: number
  start: number
  end: number
}

const textsOfLayout = new WeakMap<TranscriptLayout, string[]>()

/** In reading order. Places are those in the line's own text. */
export function findInLines(layout: TranscriptLayout, find: string): LineMatch[] {
  const pattern = buildFindRegex(find)
  if (!pattern) return []
  const texts = textsOfLayout.get(layout) ?? layout.lines.map(lineText)
  textsOfLayout.set(layout, texts)
  return texts.flatMap((text, line) =>
    Array.from(text.matchAll(pattern), ({ 0: match, index }) => ({ line, start: index, end: index + match.length })),
  )
}

/** The match on the page. Null while its line is not drawn. */
export function rangeOf({ line, start, end }: LineMatch): Range | null {
  const element = document.getElementById(lineId(line))
  if (!element) return null
  const range = new Range()
  let offset = 0
  for (const piece of element.childNodes) {
    const text = piece instanceof Text ? piece : piece.firstChild
    if (!(text instanceof Text)) continue
    const next = offset + text.length
    if (start >= offset && start < next) range.setStart(text, start - offset)
    if (end > offset && end <= next) {
      range.setEnd(text, end - offset)
      return range
    }
    offset = next
  }
  return null
}
