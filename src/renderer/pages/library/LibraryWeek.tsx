import { itemHref } from '@renderer/components/library/rows'
import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { IconButton } from '@renderer/components/ui/IconButton'
import { formatGutterHour } from '@renderer/lib/calendar/home'
import { formatDate, formatDays, startOfDay } from '@renderer/lib/dates'
import { useT } from '@renderer/lib/i18n'
import {
  drawnEnd,
  formatClock,
  hourRange,
  parseDayKey,
  startOfWeek,
  type WeekEntry,
  weekEntries,
} from '@renderer/lib/library-list/days'
import { dateOf, type LibraryItem } from '@renderer/lib/library-list/items'
import { activeFilterCount, type LibraryState } from '@renderer/lib/library-list/state'
import { useNow } from '@renderer/lib/use-now'
import { dayKey } from '@shared/time/day-key'
import { MINUTE } from '@shared/time/durations'
import { ChevronLeft, ChevronRight } from 'lucide-react'
import { useEffect, useEffectEvent, useMemo, useRef } from 'react'
import { Link } from 'react-router'
import { libraryPageWords } from './words'

const HOUR_HEIGHT = 52
/** A lower block has its name alone. */
const ROOM_FOR_TIME = 36
const ROOM_FOR_LONG_NAME = 49
const DAYS = [0, 1, 2, 3, 4, 5, 6]

interface LibraryWeekProps {
  items: readonly LibraryItem[]
  state: LibraryState
  change(changes: Partial<LibraryState>): void
}

/** A week as a grid of days by hours. Recordings that overlap stand side by side. */
export function LibraryWeek({ items, state, change }: LibraryWeekProps) {
  const { t, locale } = useT(libraryPageWords)
  const today = new Date(useNow(MINUTE))
  const monday = startOfWeek(parseDayKey(state.week) ?? today)
  const mondayTime = monday.getTime()
  const entries = useMemo(
    () =>
      weekEntries<LibraryItem>(items, new Date(mondayTime), {
        start: dateOf,
        seconds: ({ duration }) => duration,
        key: ({ key }) => key,
      }),
    [items, mondayTime],
  )
  const { first, last } = hourRange(entries)
  const hours = Array.from({ length: last - first }, (_, index) => first + index)
  const goTo = (day: Date) => change({ week: dayKey(day) })
  const scroller = useRef<HTMLDivElement>(null)
  const scrollToFirst = useEffectEvent(() => {
    if (!scroller.current) return
    const firstTop = ((Math.min(...entries.map(({ startMinute }) => startMinute)) - first * 60) * HOUR_HEIGHT) / 60
    const isInSight = firstTop < scroller.current.clientHeight - 2 * HOUR_HEIGHT
    scroller.current.scrollTo({ top: isInSight ? 0 : firstTop - HOUR_HEIGHT })
  })
  const isEmpty = entries.length === 0
  // A week of evenings does not open on its empty mornings.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each week once, when its recordings are there
  useEffect(() => {
    if (!isEmpty) scrollToFirst()
  }, [mondayTime, isEmpty])
  const isThisWeek = dayKey(monday) === dayKey(startOfWeek(today))

  return (
    <section aria-label={t('v2LibraryLayout', { layout: 'week' })} className="flex min-h-0 flex-1 flex-col">
      <header className="flex items-center gap-1.5 py-1.5">
        <h2 className="me-2 font-strong">{formatDays(monday, startOfDay(monday, 6), locale)}</h2>
        <IconButton size="sm" label={t('v2LibraryWeekBefore')} onClick={() => goTo(startOfDay(monday, -7))}>
          <ChevronLeft className="rtl:-scale-x-100" />
        </IconButton>
        <IconButton size="sm" label={t('v2LibraryWeekAfter')} onClick={() => goTo(startOfDay(monday, 7))}>
          <ChevronRight className="rtl:-scale-x-100" />
        </IconButton>
        {!isThisWeek && (
          <Button size="sm" variant="ghost" onClick={() => change({ week: null })}>
            {t('v2LibraryThisWeek')}
          </Button>
        )}
        {isEmpty && (
          <p className="ms-2 text-small text-tx2">
            {t(activeFilterCount(state) > 0 ? 'v2LibraryWeekNoneFit' : 'v2LibraryWeekEmpty')}
          </p>
        )}
      </header>
      <div ref={scroller} className="-me-gutter min-h-0 flex-1 overflow-auto pe-3 pb-6">
        <div className="grid min-w-150 grid-cols-[44px_repeat(7,minmax(0,1fr))]">
          <span className="sticky top-0 z-sticky border-b bg-bg" />
          {DAYS.map((day) => {
            const date = startOfDay(monday, day)
            return (
              <h3
                key={day}
                className={cn(
                  'sticky top-0 z-sticky border-b bg-bg px-1.5 py-2 text-small text-tx2',
                  dayKey(date) === dayKey(today) && 'font-strong text-acctx',
                )}
              >
                <span className="block truncate">{formatDate(date, 'weekdayShort', locale)}</span>{' '}
                <span className="block truncate">{formatDate(date, 'day', locale)}</span>
              </h3>
            )
          })}
          <div style={{ height: hours.length * HOUR_HEIGHT }} className="relative">
            {hours.map((hour) => (
              <span
                key={hour}
                style={{ top: (hour - first) * HOUR_HEIGHT }}
                className="absolute inset-e-2 whitespace-nowrap text-note text-tx3 tabular-nums"
              >
                {formatGutterHour(hour, locale)}
              </span>
            ))}
          </div>
          {DAYS.map((day) => (
            <ul
              key={day}
              style={{ backgroundSize: `100% ${HOUR_HEIGHT}px` }}
              className="relative border-s bg-[linear-gradient(var(--qv-line)_1px,transparent_1px)]"
            >
              {entries
                .filter((entry) => entry.day === day)
                .map((entry) => (
                  <Block key={entry.item.key} entry={entry} firstHour={first} />
                ))}
            </ul>
          ))}
        </div>
      </div>
    </section>
  )
}

function Block({ entry, firstHour }: { entry: WeekEntry<LibraryItem>; firstHour: number }) {
  const { locale } = useT(libraryPageWords)
  const { item, start, seconds, startMinute, lane, lanes } = entry
  const href = itemHref(item)
  const time = [formatDate(start, 'time', locale), formatClock(seconds)].filter(Boolean).join(' · ')
  const height = ((drawnEnd(entry) - startMinute) * HOUR_HEIGHT) / 60 - 2
  const content = (
    <>
      <bdi className={cn('font-label', height < ROOM_FOR_LONG_NAME ? 'truncate' : 'line-clamp-2')}>{item.name}</bdi>
      {height >= ROOM_FOR_TIME && <span className="truncate text-tx2 tabular-nums">{time}</span>}
    </>
  )
  const classes = 'flex size-full flex-col overflow-hidden rounded-chip bg-muted px-1.5 py-1 text-note leading-tight'
  return (
    <li
      title={`${item.name}, ${time}`}
      style={{
        top: ((startMinute - firstHour * 60) * HOUR_HEIGHT) / 60,
        height,
        insetInlineStart: `${(lane / lanes) * 100}%`,
        width: `calc(${100 / lanes}% - 3px)`,
      }}
      className="absolute ms-0.5"
    >
      {href ? (
        <Link to={href} className={cn(classes, 'hover:bg-fill2')}>
          {content}
        </Link>
      ) : (
        <span className={classes}>{content}</span>
      )}
    </li>
  )
}
