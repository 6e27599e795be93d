/** What the page shows of a time, and what happens when one of it is pressed. */

import { buildFlowItems, type FlowItem, viewRange } from '@renderer/lib/calendar/grid'
import { mainCollection } from '@renderer/lib/calendar/home'
import {
  CALENDAR_EVENTS_KEY,
  useHomeRecordings,
  useKnownMeetings,
  useUpcomingEvents,
} from '@renderer/lib/calendar/home-data'
import { MATCH_WINDOW_MS, meetingCollection } from '@renderer/lib/calendar/meetings'
import { getCalendarRange } from '@renderer/lib/calendar/requests'
import { useSeriesCollections } from '@renderer/lib/calendar/series'
import type { CollectionLabel } from '@shared/cloud/collections'
import { MINUTE } from '@shared/time/durations'
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { type KeyboardEvent, useMemo } from 'react'

export function useCalendarItems(days: readonly Date[], showsHolidays: boolean) {
  const { connections, connected } = useUpcomingEvents()
  const { recordings } = useHomeRecordings()
  const series = useSeriesCollections(connected)
  const { from, to } = viewRange(days)
  const [fromTime, toTime] = [from.getTime(), to.getTime()]
  const calendar = useQuery({
    queryKey: [...CALENDAR_EVENTS_KEY, 'range', fromTime, toTime],
    queryFn: () => getCalendarRange(fromTime, toTime),
    enabled: connected,
    staleTime: MINUTE,
    refetchInterval: 5 * MINUTE,
    // Whoever comes back from the provider's own page has changed something there.
    refetchOnWindowFocus: 'always',
    placeholderData: keepPreviousData,
    retry: false,
  })
  const events = useKnownMeetings(connections, connected ? calendar.data?.events : undefined, { from, to })
  /** The cloud did not answer, and this computer has something. */
  const isCopy = events.length > 0 && !calendar.data && (calendar.isError || connections.isError)

  const items = useMemo(() => {
    const near = recordings.filter(({ start }) => {
      const time = start.getTime()
      return time >= fromTime - MATCH_WINDOW_MS && time < toTime + MATCH_WINDOW_MS
    })
    const shown = events.filter((event) => showsHolidays || !isHoliday(event))
    return buildFlowItems(shown, near)
  }, [events, recordings, fromTime, toTime, showsHolidays])

  const collections = useMemo(() => {
    const entries = items.map(({ key, meeting, recording }): [string, CollectionLabel | null] => {
      const filed = mainCollection(recording?.collections ?? [])
      return [key, filed ?? (meeting && meetingCollection(meeting, recordings, series.map)?.collection) ?? null]
    })
    return new Map(entries)
  }, [items, recordings, series.map])

  return { items, collections, recordings, series, connections, connected, calendar, isCopy }
}

/** Providers keep them in calendars of their own, whose address says so. */
function isHoliday({ organizer }: { organizer?: string }): boolean {
  return /\bholidays?@/i.test(organizer ?? '')
}

export interface ItemHandlers {
  pick(item: FlowItem): void
  open(item: FlowItem): void
}

/** One press picks it, a second at once opens it. So does Enter on what is picked. */
export function itemActions(item: FlowItem, isPicked: boolean, { pick, open }: ItemHandlers) {
  return {
    onClick: () => pick(item),
    onDoubleClick: () => open(item),
    onKeyDown(event: KeyboardEvent) {
      if (event.key !== 'Enter' || event.repeat || !isPicked) return
      event.preventDefault()
      open(item)
    },
  }
}
