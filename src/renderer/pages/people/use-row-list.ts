import { useListPlace } from '@renderer/components/library/use-list-place'
import { defaultRangeExtractor, useVirtualizer } from '@tanstack/react-virtual'
import { type KeyboardEvent, useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react'

const ROWS_OF_A_PAGE = 8

interface RowListOptions {
  /** Back to the list of this name returns to the same place. */
  name: string
  /** One for each row. */
  keys: readonly string[]
  rowHeight: number
  /** Under the last row. */
  paddingEnd: number
}

/**
 * A long list that draws only the rows in view. It is one stop for Tab, and the arrow keys move inside it: the row of
 * `activeIndex` gives the elements in it `tabIndex` 0, and all others -1.
 */
export function useRowList({ name, keys, rowHeight, paddingEnd }: RowListOptions) {
  const place = useListPlace(name)
  const [activeKey, setActiveKey] = useState(place.activeKey)
  const activeIndex = useMemo(() => Math.max(0, keys.indexOf(activeKey ?? '')), [keys, activeKey])
  const scroller = useRef<HTMLDivElement>(null)
  /** Finds the control that the focus moves to in the next row: its link, or its box. */
  const movingFocusTo = useRef<string | null>(null)

  const list = useVirtualizer({
    count: keys.length,
    getScrollElement: () => scroller.current,
    getItemKey: useCallback((index: number) => keys[index] ?? index, [keys]),
    estimateSize: () => rowHeight,
    // The row that holds the focus stays, however far it is scrolled away.
    rangeExtractor: useCallback(
      (range: Parameters<typeof defaultRangeExtractor>[0]) =>
        [...new Set([...defaultRangeExtractor(range), activeIndex])].sort((a, b) => a - b),
      [activeIndex],
    ),
    initialOffset: place.offset,
    overscan: 6,
    paddingEnd,
  })

  useLayoutEffect(() => {
    place.activeKey = activeKey
    if (movingFocusTo.current) scroller.current?.querySelector<HTMLElement>(movingFocusTo.current)?.focus()
    movingFocusTo.current = null
  })

  function onKeyDown(event: KeyboardEvent) {
    const to = keys[rowAfterKey(event.key, keys.length, activeIndex) ?? -1]
    if (to === undefined || event.altKey || event.ctrlKey || event.metaKey) return
    event.preventDefault()
    const isOnBox = event.target instanceof Element && event.target.matches('[role=checkbox]')
    if (to !== keys[activeIndex]) movingFocusTo.current = `${isOnBox ? '[role=checkbox]' : 'a'}[tabindex="0"]`
    setActiveKey(to)
    if (event.key === 'Home') list.scrollToOffset(0)
  }

  return {
    list,
    activeIndex,
    setActiveKey,
    onKeyDown,
    scrollerProps: {
      ref: scroller,
      onScroll() {
        place.offset = scroller.current?.scrollTop ?? 0
      },
    },
  }
}

function rowAfterKey(key: string, count: number, from: number): number | undefined {
  const steps = {
    ArrowDown: 1,
    ArrowUp: -1,
    PageDown: ROWS_OF_A_PAGE,
    PageUp: -ROWS_OF_A_PAGE,
    End: count,
    Home: -count,
  }[key]
  return steps === undefined ? undefined : Math.min(Math.max(from + steps, 0), count - 1)
}
