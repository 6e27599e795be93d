/*
 * Lists the coming week's meetings by day, next to a way to connect a calendar and a way to start
 * without one. The data comes from two queries, one for connections and one for events, and their
 * errors and warnings are reduced to at most one line of text. Picking a meeting only hands it to
 * the start screen store, from which the pressed state of its row is read back. After a load error
 * the day list is kept instead of the prompt to connect.
 */
import { ConnectButtons } from '@renderer/components/calendar/ConnectButtons'
import { Button } from '@renderer/components/ui/Button'
import { Card } from '@renderer/components/ui/Card'
import { cn } from '@renderer/components/ui/cn'
import { IconButton } from '@renderer/components/ui/IconButton'
import { useComingWeek } from '@renderer/lib/calendar/home-data'
import { type CalendarEvents, hasWarning } from '@renderer/lib/calendar/requests'
import { groupByDay } from '@renderer/lib/calendar/upcoming'
import { formatDate } from '@renderer/lib/dates'
import { inOwnLanguage } from '@renderer/lib/errors'
import { useT } from '@renderer/lib/i18n'
import { useNow } from '@renderer/lib/use-now'
import { offerCalendarEvent, useStartScreenStore } from '@renderer/meeting/start/start-screen-store'
import { asRecordEvent } from '@shared/calendar/auto-record'
import { errorMessage } from '@shared/errors'
import { MINUTE } from '@shared/time/durations'
import { RefreshCw } from 'lucide-react'
import { useEffect } from 'react'
import { startScreenWords } from './start-words'

/** The meetings of the coming week. Picking one fills the start screen and starts nothing. */
export function UpcomingMeetings({ onStartMeeting }: { onStartMeeting(): void }) {
  const { t, locale } = useT(startScreenWords)
  // Ticks by the minute, so the week and the day headings move on while the page stays open.
  const now = useNow(MINUTE)
  const { connections, connected, events, meetings } = useComingWeek(now)
  // A far event wins over the one already on the start screen, so the row just clicked is marked
  // even before the event is taken over.
  const picked = useStartScreenStore(({ event, farEvent }) => farEvent?.id ?? event?.id)
  // The connections come first: if both queries fail, only their error is logged and judged.
  const error = connections.error ?? events.error
  useEffect(() => {
    if (error) console.warn('[UpcomingMeetings] Failed to load calendar data:', error)
  }, [error])

  // Without another calendar, no events are asked for.
  const isExpired = !connected && connections.data?.some(({ expired }) => expired)
  // The order decides what is shown: a load error hides an expired connection, and that hides the
  // calendar's warnings. An error that loadProblem turns into null still takes the first branch,
  // so no later problem is shown in its place.
  const problem = error
    ? loadProblem(error)
    : isExpired
      ? ({ key: 'meetingUpcomingConnectionExpired' } as const)
      : events.data && calendarProblem(events.data)
  const isRefreshing = connections.isFetching || events.isFetching

  function refresh() {
    void connections.refetch()
    // The events are asked for only with a connected calendar, so a refresh keeps to the same
    // rule.
    if (connected) void events.refetch()
  }

  // Waits for the connections, since an early render would ask for a connection that may already
  // exist. An error lifts the wait, so that it can be shown.
  if (connections.isPending && !error) return null
  return (
    <Card
      as="aside"
      aria-label={t('meetingUpcomingTitle')}
      className="flex max-h-[calc(100cqh-32px)] min-h-0 flex-col gap-3"
    >
      <header className="flex items-center justify-between">
        <h2 className="font-strong text-head">{t('meetingUpcomingTitle')}</h2>
        <IconButton size="sm" label={t('meetingUpcomingRefresh')} disabled={isRefreshing} onClick={refresh}>
          <RefreshCw className={cn(isRefreshing && 'animate-spin')} />
        </IconButton>
      </header>
      {problem && (
        <p role="status" className="text-pretty text-small text-warn">
          {typeof problem === 'string' ? problem : t(problem.key)}
        </p>
      )}
      <div className="-mx-2 min-h-0 flex-1 overflow-y-auto px-2">
        {connected || error ? (
          groupByDay(meetings, new Date(now), t, locale).map(({ heading, events: ofDay }) => (
            <section key={heading} className="not-last:mb-3">
              <h3 className="mb-0.5 text-small text-tx2">{heading}</h3>
              {ofDay.length === 0 && <p className="text-tx3">{t('meetingUpcomingNone')}</p>}
              <ul className="-mx-2">
                {ofDay.map((event) => (
                  <li key={event.id}>
                    <button
                      type="button"
                      aria-pressed={event.id === picked}
                      onClick={() => offerCalendarEvent(asRecordEvent(event))}
                      className="flex w-full gap-2.5 rounded-control px-2 py-1.5 text-start transition-colors hover:bg-hover aria-pressed:bg-here"
                    >
                      <span className="shrink-0 text-tx2 tabular-nums">
                        {formatDate(event.startTime, 'time', locale)}
                      </span>
                      <bdi className="min-w-0 flex-1 truncate">
                        {event.title.trim() || t('meetingUpcomingUntitled')}
                      </bdi>
                    </button>
                  </li>
                ))}
              </ul>
            </section>
          ))
        ) : (
          <div className="flex flex-col gap-3">
            <p className="text-pretty text-tx2">{t('meetingUpcomingConnect')}</p>
            <ConnectButtons />
          </div>
        )}
      </div>
      <Button variant="outline" onClick={onStartMeeting}>
        {t('meetingUpcomingAdHoc')}
      </Button>
    </Card>
  )
}

/** The calendar's own words, or a key of `startScreenWords`. */
function calendarProblem(calendar: CalendarEvents) {
  // An expired token outranks the warnings. The calendar's message is used if there is one; an
  // empty message falls back to the general text. A string result is shown as it is, while an
  // object holds a key still to be translated.
  if (calendar.error === 'token_expired') {
    return calendar.message ? inOwnLanguage(calendar.message) : ({ key: 'meetingUpcomingConnectionExpired' } as const)
  }
  // Outlook is checked first, so if both warnings are present, only this one appears.
  if (hasWarning(calendar, 'outlook', 'calendar_access_denied')) return { key: 'calendarOutlookAccessDenied' } as const
  if (hasWarning(calendar, 'google', 'calendar_permission_missing')) {
    return { key: 'calendarGooglePermissionMissing' } as const
  }
  return null
}

/** Whoever has signed out needs no word about it here. */
function loadProblem(error: unknown) {
  // Null leaves the warning line out. The check rests on the wording of the error message, so a
  // change to that wording would bring the line back.
  return errorMessage(error).includes('Not authenticated') ? null : ({ key: 'meetingUpcomingLoadFailed' } as const)
}
