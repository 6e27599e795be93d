import { lineText, type TranscriptLayout, type TranscriptLine } from '@renderer/lib/reader/transcript-lines'
import { buildFindRegex } from '@shared/text/transcript-find'
import { lineId } from '../use-follow-along'

export interface LineMatch {
  line: TranscriptLine
  /** Places in the line's own text. */
  start: number
  end: number
}

const textsOfLayout = new WeakMap<TranscriptLayout, string[]>()

/** In reading order. */
export function findInLines(layout: TranscriptLayout, find: string): LineMatch[] {
  const pattern = buildFindRegex(find)
  if (!pattern) return []
  const texts = textsOfLayout.get(layout) ?? layout.lines.map(lineText)
  textsOfLayout.set(layout, texts)
  const matches: LineMatch[] = []
  layout.lines.forEach((line, index) => {
    for (const { 0: match, index: start } of texts[index]?.matchAll(pattern) ?? []) {
      matches.push({ line, start, end: start + match.length })
    }
  })
  return matches
}

/** The match on the page. Null while its line is not drawn. */
export function rangeOf({ line, start, end }: LineMatch): StaticRange | null {
  const element = document.getElementById(lineId(line.index))
  const from = element && textAt(element, line, start)
  if (!from) return null
  const length = end - start
  const isInOneWord = from.offset + length <= from.length
  const to = isInOneWord ? { ...from, offset: from.offset + length - 1 } : textAt(element, line, end - 1)
  if (!to) return null
  // Unlike a live range it costs nothing when the text changes.
  return new StaticRange({
    startContainer: from.text,
    startOffset: from.offset,
    endContainer: to.text,
    endOffset: to.offset + 1,
  })
}

/** The text node that holds this character of the line. Matches never begin or end with a blank. */
function textAt(element: Element, { words, isTimed }: TranscriptLine, place: number) {
  let offset = place
  let index = 0
  while (isTimed && index < words.length) {
    const { text = '', isSpaced = false } = words[index] ?? {}
    if (index > 0 && isSpaced) offset--
    if (offset < text.length) break
    offset -= text.length
    index++
  }
  const text = (isTimed ? element.children[index] : element)?.firstChild
  const length = text?.nodeValue?.length ?? 0
  return text && offset < length ? { text, offset, length } : null
}
