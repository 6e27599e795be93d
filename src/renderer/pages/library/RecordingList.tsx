import type { Transcript } from '@renderer/lib/library/entries'
import type { ReaderParams } from '@renderer/lib/navigation/open-recording'
import { focusPage } from '@renderer/lib/navigation/page-focus'
import { useNow } from '@renderer/lib/use-now'
import { MINUTE } from '@shared/time/durations'
import { defaultRangeExtractor, useVirtualizer } from '@tanstack/react-virtual'
import { type KeyboardEvent, useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { useLocation } from 'react-router'
import { DeleteQuestion } from './DeleteQuestion'
import { isRecordingLine, type Line, linesOf } from './lines'
import { PeriodHeading } from './PeriodHeading'
import { RecordingRow } from './RecordingRow'
import { useListPlace } from './use-list-place'

const ROW_HEIGHT = 58
const HEADING_HEIGHT = 44
const ROWS_OF_A_PAGE = 8

/** Draws only the rows in view. The list is one stop for Tab, and the arrow keys move inside it. */
export function RecordingList({ label, recordings }: { label: string; recordings: Transcript[] }) {
  const today = new Date(useNow(MINUTE)).setHours(0, 0, 0, 0)
  const lines = useMemo(() => linesOf(recordings, new Date(today)), [recordings, today])
  const { pathname, search } = useLocation()
  const readerParams = useMemo((): ReaderParams => {
    const items = lines.filter(isRecordingLine).map(({ recording }) => ({ id: recording.id }))
    return { readerList: { items, backTo: pathname + search, label } }
  }, [lines, pathname, search, label])
  const place = useListPlace()
  const [activeKey, setActiveKey] = useState(place.activeKey)
  const [toDelete, setToDelete] = useState<Transcript | null>(null)
  const activeIndex = useMemo(() => indexOfActive(lines, activeKey), [lines, activeKey])
  const scroller = useRef<HTMLDivElement>(null)
  const isFocusMoving = useRef(false)

  const list = useVirtualizer({
    count: lines.length,
    getScrollElement: () => scroller.current,
    getItemKey: useCallback((index: number) => lines[index]?.key ?? index, [lines]),
    estimateSize: (index) => (isRecordingLine(lines[index]) ? ROW_HEIGHT : HEADING_HEIGHT),
    // The row that holds the focus stays, however far it is scrolled away.
    rangeExtractor: useCallback(
      (range: Parameters<typeof defaultRangeExtractor>[0]) =>
        [...new Set([...defaultRangeExtractor(range), activeIndex])].sort((a, b) => a - b),
      [activeIndex],
    ),
    initialOffset: place.offset,
    overscan: 6,
    paddingEnd: 24,
  })

  function focusActiveRow() {
    const row = scroller.current?.querySelector<HTMLElement>('a[tabindex="0"]')
    if (row) row.focus()
    else focusPage()
  }

  useLayoutEffect(() => {
    place.activeKey = activeKey
    if (isFocusMoving.current) focusActiveRow()
    isFocusMoving.current = false
  })

  function onKeyDown(event: KeyboardEvent) {
    const line = lines[activeIndex]
    const to = lineAfterKey(event.key, lines, activeIndex)
    if (event.altKey || event.ctrlKey || event.metaKey) return
    if (event.key === 'Delete' && isRecordingLine(line)) setToDelete(line.recording)
    if (!to) return
    event.preventDefault()
    isFocusMoving.current = to.key !== line?.key
    setActiveKey(to.key)
    if (event.key === 'Home') list.scrollToOffset(0)
  }

  function onDeleted({ id }: Transcript) {
    const index = lines.findIndex(({ key }) => key === id)
    setActiveKey((lines.slice(index + 1).find(isRecordingLine) ?? lines.slice(0, index).findLast(isRecordingLine))?.key)
  }

  return (
    <>
      <div
        ref={scroller}
        data-recording-list
        onScroll={(event) => {
          place.offset = event.currentTarget.scrollTop
        }}
        className="-ms-3 -me-gutter min-h-0 flex-1 scroll-py-2 overflow-y-auto [scrollbar-gutter:stable]"
      >
        <ul aria-label={label} onKeyDown={onKeyDown} style={{ height: list.getTotalSize() }} className="relative me-2">
          {list.getVirtualItems().map(({ key, index, start, size }) => {
            const line = lines[index]
            return (
              <li
                key={key}
                aria-posinset={index + 1}
                aria-setsize={lines.length}
                style={{ top: start, height: size }}
                className="absolute inset-x-0"
              >
                {isRecordingLine(line) ? (
                  <RecordingRow
                    line={line}
                    readerParams={readerParams}
                    isActive={index === activeIndex}
                    onActivate={setActiveKey}
                    onDelete={setToDelete}
                  />
                ) : (
                  line && <PeriodHeading line={line} />
                )}
              </li>
            )
          })}
        </ul>
      </div>
      <DeleteQuestion
        recording={toDelete}
        onDeleted={onDeleted}
        onClose={() => setToDelete(null)}
        onClosed={focusActiveRow}
      />
    </>
  )
}

function indexOfActive(lines: Line[], key: string | undefined): number {
  const index = lines.findIndex((line) => line.key === key)
  return index < 0 ? lines.findIndex(isRecordingLine) : index
}

function lineAfterKey(key: string, lines: Line[], from: number): Line | undefined {
  const steps = {
    ArrowDown: 1,
    ArrowUp: -1,
    PageDown: ROWS_OF_A_PAGE,
    PageUp: -ROWS_OF_A_PAGE,
    End: lines.length,
    Home: -lines.length,
  }[key]
  if (steps === undefined) return undefined
  const rows = lines.filter(isRecordingLine)
  const position = rows.findIndex((row) => row.key === lines[from]?.key) + steps
  return rows[Math.min(Math.max(position, 0), rows.length - 1)]
}
