import { SECOND, type Seconds } from '@shared/time/durations'
import type { Paragraph } from './paragraphs'

export const TRANSCRIPT_HEADING = 'transcript-heading'

export function chapterHeadingId(index: number): string {
  return `chapter-${index}`
}

/** No link can do this: the address's fragment holds the route. */
export function goToHeading(id: string): void {
  const heading = document.getElementById(id)
  heading?.scrollIntoView({ block: 'start' })
  heading?.focus({ preventScroll: true })
}

export function paragraphId(index: number): string {
  return `paragraph-${index}`
}

/** To the paragraph in which that second is spoken, which stays marked while it has the focus. */
export function goToMoment(paragraphs: Paragraph[], time: Seconds): void {
  const index = paragraphs.findLastIndex(({ start }) => Math.floor(start / SECOND) <= time)
  const id = paragraphId(Math.max(0, index))
  document.getElementById(id)?.toggleAttribute('data-jumped', true)
  goToHeading(id)
}
