import type { Milliseconds } from '@shared/time/durations'
import { type KeyboardEvent, type MouseEvent, type SyntheticEvent, useEffect, useRef } from 'react'
import { findTurnElement } from './use-turn-editor'

/** A click waits this long, so that a double click only edits. */
export const DOUBLE_CLICK_MS: Milliseconds = 300

const ARROW_STEPS: Record<string, number> = { ArrowUp: -1, ArrowDown: 1 }

interface TurnEvents {
  onPick(index: number): void
  onEdit(index: number): void
  onMenu(menu: { index: number; x: number; y: number }): void
}

/** The handlers for the list's element: one set serves all turns. */
export function useTurnEvents({ onPick, onEdit, onMenu }: TurnEvents) {
  const click = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(click.current), [])

  return {
    onClick(event: MouseEvent) {
      const index = targetIndex(event)
      if (event.detail > 1) clearTimeout(click.current)
      else if (index !== null && !hasSelection(event)) click.current = setTimeout(() => onPick(index), DOUBLE_CLICK_MS)
    },
    onDoubleClick(event: MouseEvent) {
      const index = targetIndex(event)
      if (index !== null) onEdit(index)
    },
    onContextMenu(event: MouseEvent) {
      const index = targetIndex(event)
      if (index === null) return
      event.preventDefault()
      onMenu({ index, x: event.clientX, y: event.clientY })
    },
    onKeyDown(event: KeyboardEvent) {
      const index = targetIndex(event)
      if (index === null || event.ctrlKey || event.metaKey || event.altKey) return
      const step = ARROW_STEPS[event.key]
      if (step) findTurnElement(event.currentTarget, index + step)?.focus()
      else if (event.key === 'Enter' || event.key === ' ') onPick(index)
      else if (event.key === 'F2') onEdit(index)
      else return
      event.preventDefault()
    },
  }
}

/** A block's header acts for its first turn, and a block of one turn for that turn. */
function targetIndex({ target }: SyntheticEvent): number | null {
  if (!(target instanceof Element) || target.closest('button, input, textarea')) return null
  const turn = target.closest<HTMLElement>('[data-turn-index]')
  if (turn) return Number(turn.dataset.turnIndex)
  const block = target.closest<HTMLElement>('[data-block]')
  return block && (block.dataset.size === '1' || target.closest('[data-block-header]'))
    ? Number(block.dataset.block)
    : null
}

/** The click ended a drag over words. */
function hasSelection({ currentTarget }: MouseEvent): boolean {
  const selection = getSelection()
  return selection?.isCollapsed === false && currentTarget.contains(selection.anchorNode)
}
