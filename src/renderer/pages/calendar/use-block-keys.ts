import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'

/**
 * A week can have hundreds of blocks, so all of them are one stop for Tab. Up and Down lead from one to the next, Left
 * and Right to the nearest of another day.
 */
export function useBlockKeys(grid: RefObject<HTMLElement | null>): void {
  const last = useRef<EventTarget>(null)
  // Blocks come and go with every render.
  useLayoutEffect(() => placeTabStop(blocksOf(grid.current), last.current))

  useEffect(() => {
    const listening = new AbortController()
    const { signal } = listening
    const onFocus = ({ target }: FocusEvent) => {
      last.current = target
      placeTabStop(blocksOf(grid.current), target)
    }
    const onKey = (event: KeyboardEvent) => {
      const next = findNext(blocksOf(grid.current), event)
      if (!next) return
      event.preventDefault()
      next.focus()
    }
    grid.current?.addEventListener('focusin', onFocus, { signal })
    grid.current?.addEventListener('keydown', onKey, { signal })
    return () => listening.abort()
  }, [grid])
}

function blocksOf(grid: HTMLElement | null): HTMLElement[] {
  return [...(grid?.querySelectorAll('button') ?? [])]
}

/** Where the focus was last, else what is picked, else the first. */
function placeTabStop(blocks: HTMLElement[], last: EventTarget | null): void {
  const stop = blocks.find((block) => block === last) ?? blocks.find((block) => block.ariaPressed === 'true')
  for (const block of blocks) block.tabIndex = block === (stop ?? blocks[0]) ? 0 : -1
}

function findNext(blocks: HTMLElement[], { key, target }: KeyboardEvent): HTMLElement | undefined {
  const index = blocks.indexOf(target as HTMLElement)
  const from = blocks[index]
  if (!from) return undefined
  if (key === 'ArrowDown') return blocks[index + 1]
  if (key === 'ArrowUp') return blocks[index - 1]
  const side = { ArrowRight: 1, ArrowLeft: -1 }[key] ?? 0
  const start = from.getBoundingClientRect()
  const onThatSide = blocks.flatMap((block) => {
    const { left, top } = block.getBoundingClientRect()
    const across = (left - start.left) * side
    return across > start.width / 2 ? { block, across, down: Math.abs(top - start.top) } : []
  })
  return onThatSide.sort((a, b) => a.across - b.across || a.down - b.down)[0]?.block
}
