/** The word that somebody is reading, so that it can be brought back to the same height after the text was drawn anew. */

import type { Seconds } from '@shared/time/durations'
import { lineIndexForTime, whenTranscriptDrawn } from './follow-along'

export interface PlaceInText {
  time: Seconds
  /** From the upper edge of what scrolls the text. */
  top: number
}

const SPOKEN = '[data-reader-clip-start], [data-reader-line-start]'
/** What comes near the screen gets its real height, which moves everything after it. */
const FRAMES_TO_SETTLE = 4
/** Less than a line of text. */
const SEARCH_STEP = 12

export const findTextScroller = () => document.querySelector<HTMLElement>('[data-reader-transcript-scroll]')

/** The highest word on screen; null at the beginning, and when another tab is open. */
export function readPlaceInText(): PlaceInText | null {
  const scroller = findTextScroller()
  if (!scroller?.scrollTop) return null
  const { left, top, width, height } = scroller.getBoundingClientRect()
  for (let y = SEARCH_STEP; y < height; y += SEARCH_STEP) {
    const hit = document.elementFromPoint(left + width * 0.4, top + y)
    // Beside the end of a short line.
    const row = hit?.closest('[data-reader-paragraph]')
    const spoken = hit?.closest<HTMLElement>(SPOKEN) ?? row?.querySelector<HTMLElement>(SPOKEN)
    if (spoken) return { time: startOf(spoken), top: spoken.getBoundingClientRect().top - top }
  }
  return null
}

/** Waits until the text is there, unless the person does something else first. Returns the function that calls it off. */
export function showPlaceInText(place: PlaceInText): () => void {
  const done = new AbortController()
  const stopWaiting = whenTranscriptDrawn(document, () => {
    if (!done.signal.aborted) holdPlaceInText(place)
  })
  for (const type of ['wheel', 'pointerdown', 'keydown']) {
    addEventListener(type, () => done.abort(), { signal: done.signal, capture: true, passive: true })
  }
  return () => {
    done.abort()
    stopWaiting()
  }
}

export function holdPlaceInText({ time, top }: PlaceInText): void {
  const scroller = findTextScroller()
  const spoken = [...(scroller?.querySelectorAll<HTMLElement>(SPOKEN) ?? [])]
  const element = spoken[lineIndexForTime(spoken.map(startOf), time)]
  let frames = FRAMES_TO_SETTLE
  function hold() {
    if (!scroller || !element?.isConnected) return
    scroller.scrollTop += element.getBoundingClientRect().top - scroller.getBoundingClientRect().top - top
    if (frames-- > 0) requestAnimationFrame(hold)
  }
  hold()
}

function startOf({ dataset }: HTMLElement): Seconds {
  return Number(dataset.readerClipStart ?? dataset.readerLineStart)
}
