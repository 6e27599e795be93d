import type { Point } from '@shared/geometry'

/** The selected words, else the word at this place in the window. Empty where there is none. */
export function heardAt({ x, y }: Point): string {
  const selected = getSelection()?.toString().replace(/\s+/g, ' ').trim()
  if (selected) return selected
  const caret = document.caretPositionFromPoint(x, y)
  const text = caret?.offsetNode instanceof Text ? caret.offsetNode.data : ''
  const word = new Intl.Segmenter(undefined, { granularity: 'word' }).segment(text).containing(caret?.offset)
  return word?.isWordLike ? word.segment : ''
}
