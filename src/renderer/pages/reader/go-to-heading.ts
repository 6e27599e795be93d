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
