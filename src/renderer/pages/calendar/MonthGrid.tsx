import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { allDayItems, type FlowItem, itemsOfDay } from '@renderer/lib/calendar/grid'
import { formatDate } from '@renderer/lib/dates'
import { dayKey } from '@shared/time/day-key'
import { useEffect, useMemo, useRef, useState } from 'react'
import { ItemButton, type ItemContext, useItemTitle } from './Block'
import { useCalendarFormat } from './format'
import { useBlockKeys } from './use-block-keys'

const DAY_HEAD_HEIGHT = 34
const ITEM_HEIGHT = 22
/** Also in a low window, which then scrolls. */
const FEWEST_SHOWN = 3

interface MonthGridProps {
  days: readonly Date[]
  /** Any day of it. */
  month: Date
  items: readonly FlowItem[]
  context: ItemContext
  onOpenDay(day: Date): void
}

export function MonthGrid({ days, month, items, context, onOpenDay }: MonthGridProps) {
  const { t, locale, time, weekdayShort } = useCalendarFormat()
  const titleOf = useItemTitle()
  const grid = useRef<HTMLDivElement>(null)
  useBlockKeys(grid)
  const weeks = useRef<HTMLUListElement>(null)
  const [mostShown, setMostShown] = useState(FEWEST_SHOWN)
  useEffect(() => {
    if (!weeks.current) return
    const observer = new ResizeObserver(([entry]) => {
      const height = ((entry?.contentRect.height ?? 0) * 7) / days.length
      setMostShown(Math.max(FEWEST_SHOWN, Math.floor((height - DAY_HEAD_HEIGHT) / ITEM_HEIGHT)))
    })
    observer.observe(weeks.current)
    return () => observer.disconnect()
  }, [days.length])
  const today = dayKey(new Date(context.now))
  const itemsOf = useMemo(
    () =>
      new Map(
        days.map((day) => {
          const timed = itemsOfDay(items, day).sort((a, b) => a.start.getTime() - b.start.getTime())
          return [day, [...allDayItems(items, day), ...timed]]
        }),
      ),
    [days, items],
  )
  return (
    <div
      ref={grid}
      className="flex min-h-0 min-w-0 flex-1 scroll-pt-10 flex-col overflow-y-auto pb-6 [scrollbar-gutter:stable]"
    >
      <div className="sticky top-0 z-sticky grid grid-cols-7 bg-bg">
        {days.slice(0, 7).map((day) => (
          <span key={day.getTime()} className="truncate px-2 py-2 text-small text-tx2">
            {weekdayShort(day)}
          </span>
        ))}
      </div>
      <ul
        ref={weeks}
        className="grid flex-[1_0_auto] auto-rows-fr grid-cols-7 gap-px overflow-hidden rounded-card bg-line inset-ring inset-ring-line"
      >
        {days.map((day) => {
          const ofDay = itemsOf.get(day) ?? []
          const shown = ofDay.length > mostShown ? ofDay.slice(0, mostShown - 1) : ofDay
          const isToday = dayKey(day) === today
          return (
            <li
              key={day.getTime()}
              className={cn(
                'flex min-h-27 min-w-0 flex-col gap-0.5 p-1',
                day.getMonth() === month.getMonth() ? 'bg-card' : 'bg-bg',
              )}
            >
              <button
                type="button"
                aria-label={formatDate(day, 'wholeDay', locale)}
                aria-current={isToday ? 'date' : undefined}
                onClick={() => onOpenDay(day)}
                className={cn(
                  'self-start rounded-chip px-1.5 py-0.5 text-small text-tx2 tabular-nums hover:bg-hover',
                  isToday && 'bg-accbg font-strong text-acctx',
                )}
              >
                {day.getDate()}
              </button>
              {shown.map((item) => (
                <ItemButton key={item.key} item={item} context={context} className="h-5 w-full shrink-0">
                  <span className="flex w-full gap-1.5">
                    <bdi className="min-w-0 flex-1 truncate">{titleOf(item)}</bdi>
                    {!item.allDay && (
                      <span className="hidden font-normal text-tx2 tabular-nums @min-[1400px]/page:inline">
                        {time(item.start)}
                      </span>
                    )}
                  </span>
                </ItemButton>
              ))}
              {shown.length < ofDay.length && (
                <Button
                  variant="ghost"
                  size="sm"
                  className="h-5 justify-start px-2 text-note"
                  onClick={() => onOpenDay(day)}
                >
                  {t('calendarAndMore', { count: ofDay.length - shown.length })}
                </Button>
              )}
            </li>
          )
        })}
      </ul>
    </div>
  )
}
