import type { KeyboardEvent } from 'react'

const STEPS: Record<string, number> = { ArrowUp: -1, ArrowDown: 1 }

/** The Tab key stops at one paragraph only, as thousands would bar the way. The arrow keys lead on from there. */
export function moveBetweenTimes(event: KeyboardEvent<HTMLElement>): void {
  const step = STEPS[event.key]
  const time = event.target instanceof Element ? event.target.closest<HTMLElement>('[data-play-from]') : null
  if (!step || !time) return
  const times = [...event.currentTarget.querySelectorAll<HTMLElement>('[data-play-from]')]
  const next = times[times.indexOf(time) + step]
  if (!next) return
  event.preventDefault()
  time.tabIndex = -1
  next.tabIndex = 0
  next.focus()
}
