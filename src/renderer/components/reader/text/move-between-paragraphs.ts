import { type KeyboardEvent, type RefObject, useEffect, useRef } from 'react'

const STEPS: Record<string, number> = { ArrowUp: -1, ArrowDown: 1 }
const [PARAGRAPH, TIME, SPEAKER] = ['[data-reader-paragraph]', '[data-play-from]', '[data-speaker-badge]']

/**
 * The Tab key stops at the time and the speaker of one paragraph only, as thousands would bar the way. The arrow keys
 * lead on from there.
 */
export function moveBetweenParagraphs(event: KeyboardEvent<HTMLElement>): void {
  const step = STEPS[event.key]
  const control = event.target instanceof Element && event.target.closest(`${TIME}, ${SPEAKER}`)
  if (!step || !control) return
  const paragraphs = [...event.currentTarget.querySelectorAll(PARAGRAPH)]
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

/** For the element around the paragraphs. What the Tab key reached may have gone with a new text, or was drawn anew. */
export function useTabStop(): RefObject<HTMLDivElement | null> {
  const text = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const stop = text.current?.querySelector(`${TIME}[tabindex="0"]`)?.closest(PARAGRAPH)
    for (const each of controlsOf(stop ?? text.current?.querySelector(PARAGRAPH))) each.tabIndex = 0
  })
  return text
}

function controlsOf(paragraph: Element | null | undefined): HTMLElement[] {
  return [...(paragraph?.querySelectorAll<HTMLElement>(`${TIME}, ${SPEAKER}`) ?? [])]
}
