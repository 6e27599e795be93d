/** Which words the person has selected, and which match of the transcript that is. */

import { countMatchesIn, countTranscriptMatches, occurrenceAt } from '@shared/text/transcript-find'

const MAX_SELECTION_CHARS = 200

export interface SelectionPick {
  text: string
  /** Selected in the summary, where the words stand too. */
  fromSummary: boolean
  /** Null when the words may be any of several matches. */
  occurrence: number | null
}

const NOT_TEXT = '[data-find-replace-bar], input, textarea, [contenteditable=""], [contenteditable="true"]'

export function readSelection(
  root: Element,
  { texts, summaryText }: { texts: readonly string[]; summaryText: string },
): SelectionPick | null {
  const selection = getSelection()
  if (!selection || selection.isCollapsed || selection.rangeCount === 0) return null
  const range = selection.getRangeAt(0)
  const within = elementOf(range.commonAncestorContainer)
  if (!within || !root.contains(within) || within.closest(NOT_TEXT)) return null
  const text = selection.toString().replace(/\s+/g, ' ').trim()
  if (!text || text.length > MAX_SELECTION_CHARS) return null

  const inSummaryPanel = within.closest('[data-reader-summary]') !== null
  const inSummary = inSummaryPanel && countMatchesIn(summaryText, text) > 0
  const matches = countTranscriptMatches(texts, text)
  if (matches === 0 && !inSummary) return null

  const { width, height } = range.getBoundingClientRect()
  if (width === 0 && height === 0) return null
  const occurrence = inSummaryPanel || matches === 0 ? null : selectionOccurrence(root, range, text, matches)
  return { text, fromSummary: inSummary, occurrence }
}

/** Null also when the page shows the words joined differently than the service would count them. */
function selectionOccurrence(root: Element, range: Range, text: string, matches: number): number | null {
  const words = [...root.querySelectorAll('[data-reader-word]')]
  const units = words.length > 0 ? words : [...root.querySelectorAll('[data-reader-text-line]')]
  const holding = elementOf(range.startContainer)?.closest('[data-reader-word], [data-reader-text-line]')
  const unit = holding ? units.indexOf(holding) : units.findIndex((element) => range.intersectsNode(element))
  if (unit < 0) return null
  const texts = units.map(({ textContent }) => textContent ?? '')
  if (countMatchesIn(texts.join(' '), text) !== matches) return null
  const isInText = holding && range.startContainer instanceof Text
  return occurrenceAt(texts, unit, isInText ? range.startOffset : 0, text)
}

/** A triple click selects a line up to the start of the next one's words, and so its time and speaker too. */
export function placeOfWords(range: Range): DOMRect {
  const words = range.cloneRange()
  if (range.endOffset === 0) {
    const texts = document.createTreeWalker(range.commonAncestorContainer, NodeFilter.SHOW_TEXT, (text) =>
      text.parentElement?.closest('[data-reader-word], [data-reader-text-line]')
        ? NodeFilter.FILTER_ACCEPT
        : NodeFilter.FILTER_SKIP,
    )
    texts.currentNode = range.endContainer
    const last = texts.previousNode()
    if (last && range.intersectsNode(last)) words.setEndAfter(last)
  }
  return words.getBoundingClientRect()
}

function elementOf(node: Node): Element | null {
  return node instanceof Element ? node : node.parentElement
}
