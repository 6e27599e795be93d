/** Where the person was in a recording whose page went because the recording has another id now. */
import { whenTranscriptDrawn } from '@renderer/lib/reader/follow-along'
import type { ReaderTab } from '@renderer/lib/reader/page'
import type { PlaybackClock } from '@renderer/lib/reader/playback-clock'
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import type { Seconds } from '@shared/time/durations'

export interface KeptPlace {
  tab: ReaderTab
  /** Has chosen a tab, was listening, or had read on. */
  personPicked: boolean
  waitingForSummary: boolean
  time: Seconds | null
  isPlaying: boolean
  text: PlaceInText | null
}

interface PlaceInText {
  /** As its element is marked. The parts before it have their real height only once they were on screen. */
  part: string
  /** How far the page is scrolled past its beginning. */
  offset: number
}

/** What comes near the screen gets its real height, which moves everything after it. */
const FRAMES_TO_SETTLE = 4

/** By the recording's earlier id. */
export const keptPlaces = new Map<string, KeptPlace>()

onSignOutCleanup(() => keptPlaces.clear())

export const findTextScroller = () => document.querySelector<HTMLElement>('[data-reader-transcript-scroll]')

export function readPlaceInText(): PlaceInText | null {
  const scroller = findTextScroller()
  if (!scroller?.scrollTop) return null
  const parts = [...scroller.querySelectorAll<HTMLElement>('[data-reader-part]')]
  const part = parts.findLast((each) => distance(scroller, each) <= 0) ?? parts[0]
  return part ? { part: part.dataset.readerPart ?? '', offset: -distance(scroller, part) } : null
}

/** Returns the function that calls it off. */
export function showPlaceInText({ part, offset }: PlaceInText): () => void {
  function show(frames: number) {
    const scroller = findTextScroller()
    const element = scroller?.querySelector(`[data-reader-part="${part}"]`)
    if (scroller && element) scroller.scrollTop += distance(scroller, element) + offset
    if (frames > 0) requestAnimationFrame(() => show(frames - 1))
  }
  return whenTranscriptDrawn(document, () => show(FRAMES_TO_SETTLE))
}

export function goOnPlaying(clock: PlaybackClock): void {
  const media = clock.media()
  if (!media) return
  // Its source is still to come.
  media.autoplay = true
  media.addEventListener('playing', () => (media.autoplay = false), { once: true })
}

function distance(scroller: Element, element: Element): number {
  return element.getBoundingClientRect().top - scroller.getBoundingClientRect().top
}
