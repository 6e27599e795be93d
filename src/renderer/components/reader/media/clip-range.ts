/*
 * Works out which stretch of a recording to cut, checks it and names the file that results. A
 * range comes from the player's position or from a DOM selection in the transcript, whose elements
 * carry their times in data attributes. Word times go before line times, which serve only when no
 * touched word gives both a start and an end. Nothing is stored here; each result follows from the
 * arguments and the page.
 */
import type { MessageKey } from '@renderer/lib/i18n'
import { cutFileName } from '@shared/text/file-name'
import type { Seconds } from '@shared/time/durations'
import { formatClipTime } from './clip-time'
import type { mediaWords } from './words'

const DEFAULT_CLIP_SECONDS: Seconds = 30
const SHORTEST_PICKED_CLIP: Seconds = 1
const MAX_TITLE_LENGTH = 80

export interface ClipRange {
  startSec: Seconds
  endSec: Seconds
}

export type ClipMode = 'video' | 'audio'

/** `duration` is 0 while it is not known. */
export function rangeFromPlayer(currentTime: Seconds, duration: Seconds): ClipRange {
  // An unknown length becomes infinity, so that neither Math.min cuts anything off: 5 with length
  // 0 gives 5 to 35. At 99.5 of 100 the start moves back to 99, which leaves a second to cut.
  const total = duration > 0 ? duration : Number.POSITIVE_INFINITY
  const startSec = Math.max(0, Math.min(currentTime, total - 1))
  return { startSec, endSec: Math.min(total, startSec + DEFAULT_CLIP_SECONDS) }
}

/** What was said in the selected part of the transcript. Null when it holds no words. */
export function clipFromSelection(root: Element, selection: Range, duration: Seconds): ClipRange | null {
  const touched = (attribute: string) => {
    const all = [...root.querySelectorAll(`[${attribute}]`)]
    const first = all.findIndex((element) => holdsTextOf(selection, element))
    const last = all.findLastIndex((element) => holdsTextOf(selection, element))
    // With no match both indexes are -1: `first` and `last` are undefined, but `next` is then the
    // very first element. Read `next` only after `first` has given a time.
    return { first: all[first], last: all[last], next: all[last + 1] }
  }
  const words = touched('data-reader-clip-start')
  const wordsStart = timeOf(words.first, 'data-reader-clip-start')
  const wordsEnd = timeOf(words.last, 'data-reader-clip-end')
  if (wordsStart !== null && wordsEnd !== null) {
    const startSec = Math.max(0, wordsStart)
    const endSec = Math.max(wordsEnd, startSec + SHORTEST_PICKED_CLIP)
    return { startSec, endSec: duration > 0 ? Math.min(endSec, duration) : endSec }
  }

  const lines = touched('data-reader-clip-line')
  const startSec = timeOf(lines.first, 'data-reader-clip-line')
  if (startSec === null) return null
  const next = timeOf(lines.next, 'data-reader-clip-line')
  // An end must lie after the start, which also drops a duration of 0. A line at 9 followed by one
  // at 20 ends at 20; the last line, at 20 of 30, ends at 30.
  const endSec = [next, duration].find((end) => end !== null && end > startSec) ?? startSec + DEFAULT_CLIP_SECONDS
  return { startSec, endSec }
}

/** A selection of a whole paragraph ends where the next one begins, and so touches it. */
function holdsTextOf(selection: Range, element: Element): boolean {
  if (!selection.intersectsNode(element)) return false
  const part = document.createRange()
  part.selectNodeContents(element)
  if (selection.compareBoundaryPoints(Range.START_TO_START, part) > 0) {
    part.setStart(selection.startContainer, selection.startOffset)
  }
  if (selection.compareBoundaryPoints(Range.END_TO_END, part) < 0) {
    part.setEnd(selection.endContainer, selection.endOffset)
  }
  return part.toString().trim() !== ''
}

function timeOf(element: Element | undefined, attribute: string): Seconds | null {
  const text = element?.getAttribute(attribute)
  // An empty attribute has to be caught before Number, which would turn it into 0 and so into a
  // real time.
  return text && Number.isFinite(Number(text)) ? Number(text) : null
}

/** Null for a range that can be cut. */
export function clipRangeProblem(
  startSec: Seconds | null,
  endSec: Seconds | null,
): MessageKey<typeof mediaWords> | null {
  if (startSec === null || endSec === null) return 'v2ClipTimeInvalid'
  return endSec <= startSec ? 'v2ClipEndBeforeStart' : null
}

/** "Q3 plan 1-05 to 2-05.mp4" */
export function defaultClipFileName(title: string, { startSec, endSec }: ClipRange, extension: string): string {
  const timeOf = (time: Seconds) => formatClipTime(Math.floor(time)).replaceAll(':', '-')
  return `${safeFileName(title, 'Clip')} ${timeOf(startSec)} to ${timeOf(endSec)}.${extension}`
}

/** A name that every file system takes. */
export function safeFileName(title: string, fallback: string): string {
  const name = title
    // biome-ignore lint/suspicious/noControlCharactersInRegex: no file system wants them
    .replace(/[\\/:*?"<>|\u0000-\u001f]/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/[. ]+$/, '')
    .slice(0, MAX_TITLE_LENGTH)
    .trim()
  return cutFileName(name).trim() || fallback
}
