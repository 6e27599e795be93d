import { focusPage, isFocusUnplaced } from '@renderer/lib/navigation/page-focus'
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { defaultRangeExtractor, useVirtualizer } from '@tanstack/react-virtual'
import { type KeyboardEvent, useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { useLocation, useNavigationType } from 'react-router'

const ROWS_OF_A_PAGE = 8
/** So that the bar of a selection covers no row for good. */
const ROOM_FOR_BAR = 88
const ROOM_AT_END = 24

/** Of the link with a row's name: it covers the row, which is `relative` and gets the ring when the link has the focus. */
export const ROW_TITLE_CLASSES =
  'font-label outline-none after:absolute after:inset-0 after:rounded-row focus-visible:after:outline-2 focus-visible:after:outline-acctx focus-visible:after:-outline-offset-2'

interface RowLine {
  key: string
  /** It takes no focus. */
  isHeading?: boolean
}

interface RowListOptions<Line extends RowLine> {
  lines: readonly Line[]
  heightOf(line: Line, index: number): number
  /** There is a bar over the end of the list. */
  hasBar: boolean
  /** Of a list whose address changes with what is picked in it. Back to the same name returns to the same place. */
  name?: string
}

/**
 * A long list that draws only the lines in view. It is one stop for Tab, and the arrow keys move inside it: the row of
 * `activeIndex` gives its controls `tabIndex` 0, and all others -1. The name in a row is marked `data-row-title`.
 */
export function useRowList<Line extends RowLine>({ lines, heightOf, hasBar, name }: RowListOptions<Line>) {
  const place = useListPlace(name)
  const [active, setActive] = useState({ key: place.activeKey, index: 0 })
  const activeIndex = useMemo(() => indexOfActive(lines, active), [lines, active])
  const scroller = useRef<HTMLDivElement>(null)
  /** The control that the focus moves to in the next row. */
  const movingFocusTo = useRef<RowControl | null>(null)

  const list = useVirtualizer({
    count: lines.length,
    getScrollElement: () => scroller.current,
    getItemKey: useCallback((index: number) => lines[index]?.key ?? index, [lines]),
    estimateSize: (index) => (lines[index] ? heightOf(lines[index], index) : 0),
    // The row that holds the focus stays, however far it is scrolled away.
    rangeExtractor: useCallback(
      (range: Parameters<typeof defaultRangeExtractor>[0]) =>
        [...new Set([...defaultRangeExtractor(range), activeIndex])]
          .filter((index) => index >= 0)
          .sort((a, b) => a - b),
      [activeIndex],
    ),
    initialOffset: place.offset,
    initialRect: lastSize,
    overscan: 6,
    paddingEnd: hasBar ? ROOM_FOR_BAR : ROOM_AT_END,
  })

  const activate = useCallback(
    (key: string) => setActive({ key, index: lines.findIndex((line) => line.key === key) }),
    [lines],
  )

  useLayoutEffect(() => {
    lastSize = list.scrollRect ?? lastSize
    place.activeKey = active.key
    if (movingFocusTo.current) focusActiveRow(movingFocusTo.current, scroller.current ?? undefined)
    movingFocusTo.current = null
  })

  // Whoever comes back from a row goes on from it. The page's title has the focus after any other arrival.
  useLayoutEffect(() => {
    if (place.activeKey && isFocusUnplaced()) activeTitleIn(scroller.current)?.focus({ preventScroll: true })
  }, [place])

  function onKeyDown(event: KeyboardEvent) {
    const to = lineAfterKey(event.key, lines, activeIndex)
    if (!to || event.altKey || event.ctrlKey || event.metaKey) return
    event.preventDefault()
    const isOnBox = event.target instanceof Element && event.target.closest('[role=checkbox]') !== null
    if (to.key !== lines[activeIndex]?.key) movingFocusTo.current = isOnBox ? 'box' : 'title'
    activate(to.key)
    if (event.key === 'Home') list.scrollToOffset(0)
  }

  return {
    list,
    activeIndex,
    activate,
    onKeyDown,
    scrollerProps: {
      ref: scroller,
      onScroll() {
        place.offset = scroller.current?.scrollTop ?? 0
      },
    },
  }
}

/** Of the list shown last. The next one mostly has the same, and so draws its rows at once, not after it was measured. */
let lastSize = { width: 0, height: 0 }

type RowControl = 'title' | 'box'

function activeTitleIn(list: ParentNode | null): HTMLElement | null {
  return list?.querySelector<HTMLElement>('[data-row-title][tabindex="0"]') ?? null
}

/** Also for whoever has closed a question about a row that is gone. */
export function focusActiveRow(control: RowControl = 'title', within: ParentNode = document): void {
  const title = activeTitleIn(within)
  const box = within.querySelector<HTMLElement>('[role=checkbox][tabindex="0"]')
  const wanted = control === 'title' ? (title ?? box) : (box ?? title)
  if (wanted) wanted.focus()
  else focusPage()
}

/** In the place of a row that has gone, the next one is active. */
function indexOfActive(lines: readonly RowLine[], active: { key?: string; index: number }): number {
  const index = lines.findIndex((line) => line.key === active.key)
  if (index >= 0) return index
  const next = lines.findIndex((line, at) => at >= active.index && !line.isHeading)
  return next >= 0 ? next : lines.findLastIndex((line) => !line.isHeading)
}

function lineAfterKey(key: string, lines: readonly RowLine[], from: number): RowLine | undefined {
  const steps = {
    ArrowDown: 1,
    ArrowUp: -1,
    PageDown: ROWS_OF_A_PAGE,
    PageUp: -ROWS_OF_A_PAGE,
    End: lines.length,
    Home: -lines.length,
  }[key]
  if (steps === undefined) return undefined
  const rows = lines.filter(({ isHeading }) => !isHeading)
  const position = rows.findIndex((row) => row.key === lines[from]?.key) + steps
  return rows[Math.min(Math.max(position, 0), rows.length - 1)]
}

interface ListPlace {
  offset: number
  activeKey?: string
}

const placeByAddress = new Map<string, ListPlace>()

onSignOutCleanup(() => placeByAddress.clear())

/** Where the person is in the list, kept current by it. Back returns there; any other arrival starts at the top. */
function useListPlace(name?: string): ListPlace {
  const { pathname, search } = useLocation()
  const address = name ?? pathname + search
  const isReturn = useNavigationType() === 'POP'
  const [place] = useState(() => {
    const found = (isReturn && placeByAddress.get(address)) || { offset: 0 }
    placeByAddress.set(address, found)
    return found
  })
  return place
}
