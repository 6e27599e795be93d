/** What the page of one collection works out: its weeks, its people, and what files recordings into it. */

import { formatDate, parseDate } from '@renderer/lib/dates'
import type { MessageKey } from '@renderer/lib/i18n'
import type { Collection } from '@shared/cloud/collections'
import { groupBy } from '@shared/group-by'
import type { MessageValues } from '@shared/messages/format'
import { DAY } from '@shared/time/durations'
import type { collectionsWords } from './words'

export { nameInitials as initials } from '@renderer/lib/people/model'

interface Phrase {
  key: MessageKey<typeof collectionsWords>
  values?: MessageValues
}

const WEEK = 7 * DAY
const WEEKS_SHOWN = 12

export const COLLECTION_TABS = ['recordings', 'actions', 'people', 'suggestions', 'about'] as const
export type CollectionTab = (typeof COLLECTION_TABS)[number]

/** From this width of the page on, action items have a column of their own. */
const ACTION_ITEMS_COLUMN_FROM = 1600

export function actionItemsColumnBeside(width: number): boolean {
  return width >= ACTION_ITEMS_COLUMN_FROM
}

export function stripTabs(isBeside: boolean): CollectionTab[] {
  return COLLECTION_TABS.filter((tab) => !(isBeside && tab === 'actions'))
}

export function shownTab(tab: CollectionTab, isBeside: boolean): CollectionTab {
  return isBeside && tab === 'actions' ? 'recordings' : tab
}

/** The sentences on what files recordings here. */
export function filedBySentences(collection: Collection, seriesCount: number, addedByHand?: number): Phrase[] {
  const phrases: Phrase[] = [{ key: 'v2CollectionsFiledTag', values: { tag: collection.slug } }]
  if (seriesCount > 0) phrases.push({ key: 'v2CollectionsFiledSeries', values: { count: seriesCount } })
  const filing = describeFiling(collection)
  if (filing.key !== 'v2CollectionsFilingTag' && filing.key !== 'v2CollectionsFilingPersonal') phrases.push(filing)
  if (addedByHand) phrases.push({ key: 'v2CollectionsFiledByHand', values: { count: addedByHand } })
  return phrases
}

/** How collections of this kind are filled. */
function describeFiling({ kind, slug }: Collection): Phrase {
  if (kind === 'personal') return { key: 'v2CollectionsFilingPersonal' }
  if (kind === 'deal' || kind === 'interviews' || kind === 'hiring') return { key: 'v2CollectionsFilingPeople' }
  return { key: 'v2CollectionsFilingTag', values: { tag: slug } }
}

/** When meetings are that come every week: "Monday and Wednesday 9:00 AM, Friday 2:00 PM". */
export function describeSlots(starts: readonly Date[], locale: string): string {
  const minuteOf = (time: Date) => time.getHours() * 60 + time.getMinutes()
  const weekdayOf = (time: Date) => (time.getDay() + 6) % 7
  const inOrder = starts.toSorted((a, b) => minuteOf(a) - minuteOf(b) || weekdayOf(a) - weekdayOf(b))
  const slots = [...groupBy(inOrder, minuteOf).values()].map((same) => {
    const days = new Set(same.map((time) => formatDate(time, 'weekdayName', locale)))
    return `${new Intl.ListFormat(locale).format(days)} ${formatDate(same[0], 'time', locale)}`
  })
  return new Intl.ListFormat(locale, { type: 'unit' }).format(slots)
}

/** How many of the dates fall in each of the last weeks, counted back from now. The last place is the current week. */
export function weeklyCounts(dates: readonly unknown[], now: number): number[] {
  const counts = new Array<number>(WEEKS_SHOWN).fill(0)
  for (const value of dates) {
    const time = parseDate(value)?.getTime()
    if (time === undefined || time > now) continue
    const place = WEEKS_SHOWN - 1 - Math.floor((now - time) / WEEK)
    if (place >= 0) counts[place] = (counts[place] ?? 0) + 1
  }
  return counts
}

/** Each name once, as it was first written. */
export function collectionPeople(names: readonly string[]): string[] {
  const byKey = new Map<string, string>()
  for (const written of names) {
    const name = written.replace(/\s+/g, ' ').trim()
    const key = name.toLocaleLowerCase()
    if (name && !byKey.has(key)) byKey.set(key, name)
  }
  return [...byKey.values()]
}
