import { CollectionDot } from '@renderer/components/page/CollectionChip'
import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { Popover, PopoverContent, PopoverTrigger } from '@renderer/components/ui/Popover'
import { useOwnWidth } from '@renderer/components/ui/use-own-width'
import {
  allDayItems,
  type Block,
  collapseOverlaps,
  type FlowItem,
  itemsOfDay,
  MAX_READABLE_LANES,
  minuteOfDay,
  type PlacedItem,
  placeDayItems,
  wholeDayBars,
} from '@renderer/lib/calendar/grid'
import { formatDate } from '@renderer/lib/dates'
import { dayKey } from '@shared/time/day-key'
import { type CSSProperties, useEffect, useEffectEvent, useMemo, useRef } from 'react'
import { blockClasses, ItemButton, type ItemContext, useItemTitle } from './Block'
import { bareClock, useCalendarFormat } from './format'
import { itemActions } from './items'
import { useBlockKeys } from './use-block-keys'

const HOUR_HEIGHT = 54
/** Beside the days, for the hours. */
const GUTTER_WIDTH = 52
const TITLE_LINE_HEIGHT = 15
/** Of the narrowest block that can be read beside others. */
const LANE_WIDTH = 50
/** A working day is on screen without scrolling, and more when something lies outside it. */
const FIRST_HOUR = 7
const LAST_HOUR = 19

interface TimeGridProps {
  days: readonly Date[]
  items: readonly FlowItem[]
  context: ItemContext
  /** While the page names the days itself. */
  hasNoHeadings?: boolean
}

/** Days side by side, with the hours down the side and a line at the present. */
export function TimeGrid({ days, items, context, hasNoHeadings = false }: TimeGridProps) {
  const { t, locale, hour } = useCalendarFormat()
  const { width, ref } = useOwnWidth()
  const mostLanes = Math.max(MAX_READABLE_LANES, Math.floor((width - GUTTER_WIDTH) / days.length / LANE_WIDTH))
  const columns = useMemo(
    () =>
      days.map((day) => {
        const placed = placeDayItems(items, day)
        return { day, placed, blocks: collapseOverlaps(placed, mostLanes) }
      }),
    [days, items, mostLanes],
  )
  const wholeDays = useMemo(() => wholeDayBars(items, days), [items, days])
  const now = new Date(context.now)
  const hasToday = days.some((day) => dayKey(day) === dayKey(now))
  const { first, last } = hourRange(
    columns.flatMap(({ placed }) => placed),
    hasToday ? now.getHours() : FIRST_HOUR,
  )
  const hours = Array.from({ length: last - first }, (_, index) => first + index)
  const nowTop = ((minuteOfDay(now) - first * 60) * HOUR_HEIGHT) / 60

  const scroller = useRef<HTMLDivElement>(null)
  useBlockKeys(scroller)
  const ownScrollTop = useRef(0)
  /**
   * Somebody who once recorded at night still sees the morning first, unless the present would be out of sight. Whoever
   * has scrolled by then stays where they are.
   */
  const scrollToStart = useEffectEvent((morning: number) => {
    if (!scroller.current) return
    const { clientHeight, scrollHeight, scrollTop } = scroller.current
    if (scrollTop !== Math.min(ownScrollTop.current, scrollHeight - clientHeight)) return
    const isInSight = nowTop >= morning && nowTop < morning + clientHeight - 2 * HOUR_HEIGHT
    scroller.current.scrollTo({ top: !hasToday || isInSight ? morning : nowTop - clientHeight / 2 })
    ownScrollTop.current = scroller.current.scrollTop
  })
  const hasWholeDays = wholeDays.length > 0
  // Before their row is there, the hours may not reach far enough to be scrolled that far.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => scrollToStart((FIRST_HOUR - first) * HOUR_HEIGHT), [first, hasWholeDays])

  const gridTemplateColumns = `${GUTTER_WIDTH}px ${columns.map(({ day, placed }) => columnWidth(day, placed, days.length)).join(' ')}`
  return (
    <div
      ref={scroller}
      data-calendar-week
      className="min-h-0 min-w-0 flex-1 overflow-y-auto bg-bg pb-6 will-change-scroll [scrollbar-gutter:stable]"
    >
      <div ref={ref} className="sticky top-0 z-sticky bg-bg">
        {!hasNoHeadings && (
          <div className="grid" style={{ gridTemplateColumns }}>
            <span />
            {columns.map(({ day }) => (
              <DayHeading key={day.getTime()} day={day} isToday={dayKey(day) === dayKey(now)} />
            ))}
          </div>
        )}
        {hasWholeDays && (
          <div className="grid gap-y-0.5 pb-2" style={{ gridTemplateColumns }}>
            <span className="pe-2.5 pt-0.5 text-end text-note text-tx3">{t('calendarAllDay')}</span>
            {wholeDays.map(({ item, firstDay, dayCount, row }) => (
              <ItemButton
                key={item.key}
                item={item}
                context={context}
                className="mx-px h-5 [&>bdi]:line-clamp-1"
                style={{ gridColumn: `${firstDay + 2} / span ${dayCount}`, gridRow: row + 1 }}
              />
            ))}
          </div>
        )}
      </div>
      <div className="relative grid pt-2.5" style={{ gridTemplateColumns }}>
        <div className="relative" style={{ height: hours.length * HOUR_HEIGHT }}>
          {hours.map((each) => (
            <span
              key={each}
              style={{ top: (each - first) * HOUR_HEIGHT }}
              className={cn(
                'absolute end-2.5 -translate-y-1/2 whitespace-nowrap text-note text-tx3 tabular-nums',
                // The present would be written over it.
                hasToday && Math.abs((each - first) * HOUR_HEIGHT - nowTop) < 12 && 'invisible',
              )}
            >
              {hour(each)}
            </span>
          ))}
          {hasToday && (
            <time
              style={{ top: nowTop }}
              className="absolute end-2.5 -translate-y-1/2 whitespace-nowrap font-strong text-acctx text-note tabular-nums"
            >
              {bareClock(now, locale)}
            </time>
          )}
        </div>
        {columns.map(({ day, blocks }) => {
          const isToday = dayKey(day) === dayKey(now)
          return (
            <ul
              key={day.getTime()}
              aria-label={formatDate(day, 'wholeDay', locale)}
              style={{ backgroundSize: `100% ${HOUR_HEIGHT}px` }}
              className={cn(
                // What gets the focus is not left under the headings, which themselves are always in sight.
                'relative isolate **:scroll-mt-20 bg-[linear-gradient(var(--qv-line)_1px,transparent_1px)]',
                isToday && days.length > 1 && 'bg-card',
              )}
            >
              {blocks.map((block) => (
                <li key={keyOf(block)} style={placeOf(block, first)} className="absolute px-px">
                  {block.kind === 'single' ? (
                    <ItemButton item={block.item} context={context} className="size-full" />
                  ) : (
                    <Group block={block} context={context} />
                  )}
                </li>
              ))}
              {isToday && (
                <li
                  aria-hidden
                  data-calendar-now
                  style={{ top: nowTop }}
                  className="pointer-events-none absolute inset-x-0 h-0.5 bg-acc2"
                />
              )}
            </ul>
          )
        })}
      </div>
    </div>
  )
}

function DayHeading({ day, isToday }: { day: Date; isToday: boolean }) {
  const { weekdayShort } = useCalendarFormat()
  return (
    <h2
      aria-current={isToday ? 'date' : undefined}
      className="flex min-w-0 items-center justify-center gap-1.5 overflow-hidden py-2 text-small text-tx2"
    >
      <span className="truncate">{weekdayShort(day)}</span>
      <span
        className={cn('font-strong text-tx tabular-nums', isToday && 'rounded-chip bg-accbg px-1.5 py-0.5 text-acctx')}
      >
        {day.getDate()}
      </span>
    </h2>
  )
}

/** Several that overlap, as one block that opens a list of them. */
function Group({ block, context }: { block: Extract<Block, { kind: 'group' }>; context: ItemContext }) {
  const { t, time } = useCalendarFormat()
  const titleOf = useItemTitle()
  const { lead, items } = block
  const hasPicked = items.some(({ key }) => key === context.pickedKey)
  return (
    <Popover>
      <PopoverTrigger
        className={cn(blockClasses(lead, context), 'size-full', hasPicked && 'inset-ring-2 inset-ring-acctx')}
      >
        <bdi className="line-clamp-(--title-lines) max-w-full">{titleOf(lead)}</bdi>
        <span className="max-w-full truncate font-normal text-tx2">
          {t('calendarAndMore', { count: items.length - 1 })}
        </span>
      </PopoverTrigger>
      <PopoverContent className="w-80 p-1.5">
        {items.map((item) => (
          <Button
            key={item.key}
            variant="ghost"
            aria-pressed={item.key === context.pickedKey}
            className="w-full justify-start text-tx aria-pressed:bg-here"
            {...itemActions(item, item.key === context.pickedKey, context)}
          >
            <CollectionDot collection={context.collections.get(item.key)} />
            <bdi className="min-w-0 flex-1 truncate text-start">{titleOf(item)}</bdi>
            <span className="text-small text-tx2 tabular-nums">{time(item.start)}</span>
          </Button>
        ))}
      </PopoverContent>
    </Popover>
  )
}

interface DayStripProps {
  days: readonly Date[]
  items: readonly FlowItem[]
  picked: Date
  onPick(day: Date): void
}

/** The days of a week where there is room for one of them. Its bars say how full each is. */
export function DayStrip({ days, items, picked, onPick }: DayStripProps) {
  const { t, locale, weekdayShort } = useCalendarFormat()
  return (
    <div className="grid grid-cols-7 gap-1 pb-2">
      {days.map((day) => {
        const count = itemsOfDay(items, day).length + allDayItems(items, day).length
        const isPicked = dayKey(day) === dayKey(picked)
        return (
          <button
            key={day.getTime()}
            type="button"
            aria-pressed={isPicked}
            aria-label={`${formatDate(day, 'wholeDay', locale)}, ${t('calendarDayCount', { count })}`}
            onClick={() => onPick(day)}
            className={cn(
              'flex min-w-0 flex-col items-center rounded-control py-1 text-small text-tx2 transition-colors hover:bg-hover',
              isPicked && 'bg-here text-tx',
            )}
          >
            <span className="max-w-full truncate">{weekdayShort(day)}</span>
            <span className="font-strong text-tx tabular-nums">{day.getDate()}</span>
            <span aria-hidden className="mt-1 flex h-2.5 items-end gap-0.5">
              {[0, 1, 2, 3].slice(0, count).map((bar) => (
                <span
                  key={bar}
                  className={cn('w-0.75 rounded-round bg-line2', bar % 2 ? 'h-1.5' : 'h-2.5', isPicked && 'bg-tx2')}
                />
              ))}
            </span>
          </button>
        )
      })}
    </div>
  )
}

function hourRange(placed: readonly PlacedItem[], present: number): { first: number; last: number } {
  const first = Math.min(FIRST_HOUR, present, ...placed.map(({ topMin }) => Math.floor(topMin / 60)))
  const last = Math.max(
    LAST_HOUR,
    present + 1,
    ...placed.map(({ topMin, heightMin }) => Math.ceil((topMin + heightMin) / 60)),
  )
  return { first, last }
}

/** An empty Saturday or Sunday leaves its room to the other days. */
function columnWidth(day: Date, placed: readonly PlacedItem[], dayCount: number): string {
  const isWeekend = day.getDay() === 0 || day.getDay() === 6
  return `minmax(0, ${dayCount > 1 && isWeekend && placed.length === 0 ? 0.6 : 1}fr)`
}

function keyOf(block: Block): string {
  return block.kind === 'single' ? block.item.key : `group ${block.lead.key}`
}

function placeOf(block: Block, firstHour: number): CSSProperties {
  const { lane, lanes } = block.kind === 'single' ? block : { lane: 0, lanes: 1 }
  // A group has a line of its own below the title.
  const ownLines = block.kind === 'group' ? 1 : 0
  const height = Math.max((block.heightMin * HOUR_HEIGHT) / 60 - 2, (1 + ownLines) * TITLE_LINE_HEIGHT + 4)
  const top = ((block.topMin - firstHour * 60) * HOUR_HEIGHT) / 60 + 1
  const midnight = (24 - firstHour) * HOUR_HEIGHT
  return {
    // No line is cut in half, also shortly before midnight.
    '--title-lines': Math.floor((height - 4) / TITLE_LINE_HEIGHT) - ownLines,
    top: Math.min(top, midnight - 1 - height),
    height,
    insetInlineStart: `${(lane / lanes) * 100}%`,
    width: `${100 / lanes}%`,
  } as CSSProperties
}
