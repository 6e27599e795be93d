import type { KeyboardEvent } from 'react'

const STEPS: Record<string, number> = { ArrowUp: -1, ArrowDown: 1 }
const [TIME, SPEAKER] = ['[data-play-from]', '[data-speaker-badge]']

/**
 * The Tab key stops at the time and the speaker of one paragraph only, as thousands would bar the way. The arrow keys
 * lead on from there.
 */
export function moveBetweenParagraphs(event: KeyboardEvent<HTMLElement>): void {
  const step = STEPS[event.key]
  const control = event.target instanceof Element && event.target.closest(`${TIME}, ${SPEAKER}`)
  if (!step || !control) return
  const paragraphs = [...event.currentTarget.querySelectorAll('[data-reader-paragraph]')]
  const from = paragraphs.findIndex((paragraph) => paragraph.contains(control))
  const next = paragraphs[from + step]
  if (!next) return
  event.preventDefault()
  for (const each of controlsOf(paragraphs[from])) each.tabIndex = -1
  for (const each of controlsOf(next)) each.tabIndex = 0
  // A speaker without a button can't be renamed.
  const isSpeaker = control.matches(SPEAKER)
  const wanted = (isSpeaker && next.querySelector<HTMLElement>(SPEAKER)) || next.querySelector<HTMLElement>(TIME)
  wanted?.focus()
}

function controlsOf(paragraph: Element | undefined): HTMLElement[] {
  return [...(paragraph?.querySelectorAll<HTMLElement>(`${TIME}, ${SPEAKER}`) ?? [])]
}
