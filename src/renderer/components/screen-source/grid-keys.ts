import type { KeyboardEvent } from 'react'

/** Arrow keys, Home and End move the focus among the buttons of a grid, whatever its number of columns. */
export function moveFocusInGrid(event: KeyboardEvent<HTMLElement>, selector: string): void {
  const buttons = [...event.currentTarget.querySelectorAll<HTMLElement>(selector)]
  const next = findNext(event.key, buttons, buttons.indexOf(event.target as HTMLElement))
  if (!next) return
  event.preventDefault()
  next.focus()
}

function findNext(key: string, buttons: HTMLElement[], index: number): HTMLElement | undefined {
  const current = buttons[index]
  // From the search field, Down leads to the first one.
  if (!current) return key === 'ArrowDown' ? buttons[0] : undefined
  const isMirrored = getComputedStyle(current).direction === 'rtl'
  if (key === 'Home') return buttons[0]
  if (key === 'End') return buttons.at(-1)
  if (key === 'ArrowLeft') return buttons[index + (isMirrored ? 1 : -1)]
  if (key === 'ArrowRight') return buttons[index + (isMirrored ? -1 : 1)]
  if (key === 'ArrowDown') return nearest(current, buttons.slice(index + 1))
  if (key === 'ArrowUp') return nearest(current, buttons.slice(0, index).reverse())
  return undefined
}

/** The one of the next row that stands closest to the same column. */
function nearest(current: HTMLElement, others: HTMLElement[]): HTMLElement | undefined {
  const { top, left } = current.getBoundingClientRect()
  const rowTop = others.map((each) => each.getBoundingClientRect().top).find((each) => Math.abs(each - top) > 1)
  const row = others.filter((each) => each.getBoundingClientRect().top === rowTop)
  const distance = (each: HTMLElement) => Math.abs(each.getBoundingClientRect().left - left)
  return row.sort((a, b) => distance(a) - distance(b))[0]
}
