/** How the library divides time: the days of a list, and the blocks of a week. All of it in the computer's time zone. */

import { formatDate, formatDurationSec, startOfDay } from '@renderer/lib/dates'
import { assignLanes, type InLane } from '@renderer/lib/lanes'
import { dayKey } from '@shared/time/day-key'
import type { Seconds } from '@shared/time/durations'

type DayGroupKind = 'today' | 'yesterday' | 'week' | 'month-current' | 'month'

interface DayGroupName {
  key: string
  kind: DayGroupKind
  /** The first day of the month, of the last two kinds. */
  month: Date | null
}

export interface DayGroup<Item> extends DayGroupName {
  firstDay: Date
  lastDay: Date
  items: Item[]
}

export interface WeekEntry<Item> extends InLane {
  item: Item
  start: Date
  /** 0 when unknown. */
  seconds: Seconds
  /** 0 for Monday. */
  day: number
  startMinute: number
  endMinute: number
}

/** Shorter recordings are drawn this tall, so that their name can be read. */
const MINIMUM_BLOCK_MINUTES = 30

const DAYS_OF_A_WEEK = 7
const MINUTES_OF_A_DAY = 24 * 60

export function dayGroupOf(time: Date, now: Date): DayGroupName {
  const day = startOfDay(time)
  if (day >= startOfDay(now)) return { key: 'today', kind: 'today', month: null }
  if (day >= startOfDay(now, -1)) return { key: 'yesterday', kind: 'yesterday', month: null }
  if (day >= startOfWeek(now)) return { key: 'week', kind: 'week', month: null }
  const month = new Date(day.getFullYear(), day.getMonth(), 1)
  if (day >= new Date(now.getFullYear(), now.getMonth(), 1))
    return { key: 'month-current', kind: 'month-current', month }
  return { key: `month:${dayKey(month).slice(0, 'yyyy-mm'.length)}`, kind: 'month', month }
}

/** The items come newest first. One without a date stays with the one before it. */
export function groupByDay<Item>(
  items: readonly Item[],
  now: Date,
  dateOf: (item: Item) => Date | null,
): DayGroup<Item>[] {
  const groups = new Map<string, DayGroup<Item>>()
  let last: { group: DayGroup<Item>; day: Date; nextDay: Date } | undefined
  for (const item of items) {
    const date = dateOf(item) ?? (last ? null : now)
    // Most were made on the same day as the one before, and dates are slow for thousands of them.
    if (date && !(last && date >= last.day && date < last.nextDay)) {
      const name = dayGroupOf(date, now)
      const day = startOfDay(date)
      const group = groups.get(name.key) ?? { ...name, firstDay: day, lastDay: day, items: [] }
      groups.set(name.key, group)
      if (day < group.firstDay) group.firstDay = day
      if (day > group.lastDay) group.lastDay = day
      last = { group, day, nextDay: startOfDay(date, 1) }
    }
    last?.group.items.push(item)
  }
  return [...groups.values()]
}

/** Under a heading that names the day: also of yesterday, the time. */
export function formatRowTime(time: Date | null, now: Date, locale: string): string {
  const isYesterday = time !== null && dayGroupOf(time, now).kind === 'yesterday'
  return isYesterday ? formatDate(time, 'time', locale) : formatWhen(time, now, locale)
}

/** The time of today, the weekday of the last days, and then the date. */
export function formatWhen(time: Date | null, now: Date, locale: string): string {
  if (!time) return ''
  if (time >= startOfDay(now)) return formatDate(time, 'time', locale)
  if (time >= startOfDay(now, 1 - DAYS_OF_A_WEEK)) return formatDate(time, 'weekdayShort', locale)
  return formatDate(time, time.getFullYear() === now.getFullYear() ? 'day' : 'date', locale)
}

/** The length of a recording, the same on every page: to the nearest second. */
export function formatClock(seconds: Seconds | null | undefined): string {
  return seconds && Number.isFinite(seconds) && seconds > 0 ? formatDurationSec(Math.round(seconds)) : ''
}

export function weekEntries<Item>(
  items: readonly Item[],
  monday: Date,
  read: { start(item: Item): Date | null; seconds(item: Item): Seconds | null; key(item: Item): string },
): WeekEntry<Item>[] {
  const midnights = Array.from({ length: DAYS_OF_A_WEEK + 1 }, (_, day) => startOfDay(monday, day))
  const entries: WeekEntry<Item>[] = []
  for (const item of items) {
    const start = read.start(item)
    if (!start) continue
    const day = midnights.findLastIndex((midnight) => midnight <= start)
    if (day < 0 || day >= DAYS_OF_A_WEEK) continue
    const length = read.seconds(item) ?? 0
    const seconds = Number.isFinite(length) && length > 0 ? length : 0
    const startMinute = start.getHours() * 60 + start.getMinutes()
    const endMinute = Math.min(MINUTES_OF_A_DAY, startMinute + Math.max(1, Math.round(seconds / 60)))
    entries.push({ item, start, seconds, day, startMinute, endMinute, lane: 0, lanes: 1 })
  }
  entries.sort((a, b) => a.start.getTime() - b.start.getTime() || read.key(a.item).localeCompare(read.key(b.item)))
  for (let day = 0; day < DAYS_OF_A_WEEK; day++) {
    const ofDay = entries.filter((entry) => entry.day === day)
    assignLanes(ofDay, ({ startMinute }) => startMinute, drawnEnd)
  }
  return entries
}

export function drawnEnd({ startMinute, endMinute }: WeekEntry<unknown>): number {
  return Math.max(endMinute, startMinute + MINIMUM_BLOCK_MINUTES)
}

/** At least from 7 to 19 o'clock. */
export function hourRange(entries: readonly WeekEntry<unknown>[]): { first: number; last: number } {
  const first = Math.min(7, ...entries.map(({ startMinute }) => Math.floor(startMinute / 60)))
  const last = Math.max(19, ...entries.map((entry) => Math.ceil(drawnEnd(entry) / 60)))
  return { first: Math.max(0, first), last: Math.min(24, Math.max(first + 1, last)) }
}

/** The Monday. */
export function startOfWeek(time: Date): Date {
  return startOfDay(time, -((time.getDay() + 6) % DAYS_OF_A_WEEK))
}

/** Null for a text that names no day of the calendar. */
export function parseDayKey(text: string | null): Date | null {
  const [, year, month, date] = /^(\d{4})-(\d\d)-(\d\d)$/.exec(text ?? '') ?? []
  const day = new Date(Number(year), Number(month) - 1, Number(date))
  return dayKey(day) === text ? day : null
}
