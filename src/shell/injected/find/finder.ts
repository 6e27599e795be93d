/*
 * Searches the document anew on each request, so matches follow changes to the page. Between
 * requests only the text and the index of the active match are kept; `find` moves that index,
 * paints the matches, scrolls to the active one and reports its place.
 */
import type { FindAnswer, FindRequest } from '../protocol'
import { findMatches, type Match } from './matches'

const STYLE = `
  ::highlight(find-match) { background: #ffe680; color: #000 }
  ::highlight(find-active) { background: #ffa040; color: #000 }`

/** Find in page. It paints over the text and leaves the document, the focus and the selection alone. */
export class Finder {
  #style: CSSStyleSheet | undefined
  #text = ''
  #active = 0

  /** With `findNext`, the same text again steps on; any other request begins at the first or last match. */
  find({ text, forward, findNext }: FindRequest): FindAnswer {
    const matches = text ? findMatches(document.body, text) : []
    const first = forward ? 0 : -1
    const wanted = findNext && text === this.#text ? this.#active + (forward ? 1 : -1) : first
    this.#text = text
    // Wraps at both ends: of 5 matches, -1 becomes 4, and 5 becomes 0. Without matches the divisor
    // is 1, as a remainder by 0 would be NaN.
    this.#active = (wanted + matches.length) % (matches.length || 1)

    const active = matches[this.#active]
    this.#paint(matches, active)
    if (!active) return { activeMatchOrdinal: 0, matches: 0, selectionArea: null }
    if (active instanceof Range) reveal(active)
    else active.scrollIntoView({ block: 'nearest', behavior: 'instant' })
    // Measured after the instant scrolling, so the rectangle is where the match ends up.
    const { x, y, width, height } = active.getBoundingClientRect()
    return { activeMatchOrdinal: this.#active + 1, matches: matches.length, selectionArea: { x, y, width, height } }
  }

  stop(): void {
    this.#text = ''
    CSS.highlights.delete('find-match')
    CSS.highlights.delete('find-active')
  }

  #paint(matches: Match[], active: Match | undefined): void {
    if (!this.#style) {
      this.#style = new CSSStyleSheet()
      this.#style.replaceSync(STYLE)
      document.adoptedStyleSheets.push(this.#style)
    }
    const others = new Highlight()
    const current = new Highlight()
    for (const match of matches) {
      // A field's value has no range to paint, so such a match is counted and scrolled to but gets
      // no colour.
      if (match instanceof Range) (match === active ? current : others).add(match)
    }
    CSS.highlights.set('find-match', others)
    CSS.highlights.set('find-active', current)
  }
}

/** Scrolls the words themselves into view: their paragraph may be taller than the window. */
function reveal(range: Range): void {
  // Goes from the innermost box outwards and measures the words again each time, since scrolling
  // one box moves them within the next.
  for (let box = range.startContainer.parentElement; box; box = box.parentElement) {
    if (box.scrollHeight <= box.clientHeight && box.scrollWidth <= box.clientWidth) continue
    // The root's own rectangle moves as the document scrolls, so the window's area is used for it.
    const view =
      box === document.scrollingElement ? new DOMRect(0, 0, innerWidth, innerHeight) : box.getBoundingClientRect()
    const words = range.getBoundingClientRect()
    box.scrollBy({
      top: distanceToCentre(words.top, words.bottom, view.top, view.bottom),
      left: distanceToCentre(words.left, words.right, view.left, view.right),
      behavior: 'instant',
    })
  }
}

function distanceToCentre(start: number, end: number, viewStart: number, viewEnd: number): number {
  // Words at 900 to 920 in a view of 0 to 600 give 610, which brings their middle from 910 to 300.
  return start >= viewStart && end <= viewEnd ? 0 : (start + end - viewStart - viewEnd) / 2
}
