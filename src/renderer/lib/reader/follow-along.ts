/** Which line and word are spoken at a moment, and how the page brings them into view. */

import { firstIndex } from '@shared/binary-search'
import type { Seconds } from '@shared/time/durations'

/** The line is marked a little early, so that the eye arrives with the voice. */
const LINE_LEAD_SEC: Seconds = 0.15
const WORD_SLACK_SEC: Seconds = 0.08
const LINE_TOLERANCE: Seconds = 0.25

const DRAWING_RETRY_MS = 50
/** Drawing hours of words may take some seconds on a busy computer. */
const DRAWING_RETRIES = 200
const FLASH_MS = 2000

interface FollowedLine {
  start: number
  /** Places in the whole list of words. */
  first: number
  last: number
}

interface FollowedWord {
  start: number
  end?: number
}

/** −1 stands for none. `scale` is the length of the stored unit in seconds. */
export function followAt(
  lines: readonly FollowedLine[],
  words: readonly FollowedWord[],
  scale: number,
  time: Seconds,
): { line: number; word: number } {
  const none = { line: -1, word: -1 }
  if (!Number.isFinite(time)) return none
  const line = firstIndex(lines, ({ start }) => start * scale > time + LINE_LEAD_SEC) - 1
  const { first, last } = lines[line] ?? {}
  if (first === undefined || last === undefined) return none

  const spoken = words.slice(first, last + 1)
  const index = firstIndex(spoken, ({ start }) => start * scale > time + WORD_SLACK_SEC) - 1
  const word = spoken[index]
  const isOver = !word || (word.end ?? word.start) * scale + WORD_SLACK_SEC < time
  return { line, word: isOver ? -1 : first + index }
}

/** The first line for a time before it; −1 only without lines. */
export function lineIndexForTime(starts: readonly Seconds[], target: Seconds): number {
  if (starts.length === 0 || !Number.isFinite(target)) return -1
  const after = starts.findIndex((start) => start > target + LINE_TOLERANCE)
  return Math.max(0, (after < 0 ? starts.length : after) - 1)
}

/** Centres the element, unless all of it can be seen. */
function keepInView(scroller: HTMLElement, element: Element): void {
  const { top: edge } = scroller.getBoundingClientRect()
  const { top: place, height } = element.getBoundingClientRect()
  const top = place - edge + scroller.scrollTop
  const visible = scroller.clientHeight
  if (top >= scroller.scrollTop && top + height <= scroller.scrollTop + visible) return

  const target = Math.max(0, top - visible / 2 + height / 2)
  // What lies far off has no exact place before it is drawn, and would be missed by a smooth way there.
  const isFar = Math.abs(target - scroller.scrollTop) > 2 * visible
  scroller.scrollTo({ top: target, behavior: isFar || prefersReducedMotion() ? 'instant' : 'smooth' })
  if (isFar) requestAnimationFrame(() => keepInView(scroller, element))
}

/** Shows where a moment is in the transcript. Returns the function that calls it off. */
export function flashTranscriptLine(root: ParentNode, target: Seconds): () => void {
  let end: ReturnType<typeof setTimeout> | undefined
  const cancel = whenTranscriptDrawn(root, () => {
    const lines = [...root.querySelectorAll<HTMLElement>('[data-reader-line-start]')]
    const starts = lines.map(({ dataset }) => Number(dataset.readerLineStart))
    const line = lines[lineIndexForTime(starts, target)]
    if (!line) return
    showLine(line)
    delete line.dataset.readerFlash
    // Read, so that the highlight plays again from its start.
    void line.offsetWidth
    line.dataset.readerFlash = 'true'
    end = setTimeout(() => delete line.dataset.readerFlash, FLASH_MS)
  })
  return () => {
    cancel()
    clearTimeout(end)
  }
}

/** Brings a line or a match into view, in whatever scrolls the transcript. */
export function showLine(line: Element): void {
  const scroller = line.closest<HTMLElement>('[data-reader-transcript-scroll]')
  if (scroller) keepInView(scroller, line)
}

/** Runs `act` once all lines are on the page, or never when there are none. Returns the function that calls it off. */
export function whenTranscriptDrawn(root: ParentNode, act: () => void): () => void {
  let retries = DRAWING_RETRIES
  let timer = setTimeout(attempt)
  function attempt() {
    const transcript = root.querySelector('[data-reader-transcript]')
    if (transcript && transcript.ariaBusy !== 'true') act()
    else if (retries-- > 0) timer = setTimeout(attempt, DRAWING_RETRY_MS)
  }
  return () => clearTimeout(timer)
}

function prefersReducedMotion(): boolean {
  return matchMedia('(prefers-reduced-motion: reduce)').matches
}
