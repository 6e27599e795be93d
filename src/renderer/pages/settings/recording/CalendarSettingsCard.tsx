/*
 * Shows the calendars of the connected accounts with a switch for each, together with the reminder
 * time and the tray options. Two queries decide what appears: the calendar list, and the
 * connections, which tell an empty list of an unconnected person from one that merely came back
 * empty. The calendar switches write to the cached list first and then save, so the card and its
 * rows share that one cache entry. Reminder and tray choices go another way, straight to the
 * desktop settings.
 */
import { Button } from '@renderer/components/ui/Button'
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { Skeleton } from '@renderer/components/ui/Skeleton'
import { Switch } from '@renderer/components/ui/Switch'
import {
  type CalendarEntry,
  type CalendarList,
  listCalendars,
  setCalendarShown,
} from '@renderer/lib/calendar/calendars'
import { calendarConnectionsQuery } from '@renderer/lib/calendar/home-data'
import { isConnected } from '@renderer/lib/calendar/requests'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { writeOptimistically } from '@renderer/lib/optimistic'
import { queryClient } from '@renderer/lib/query-client'
import { useDesktopSetting } from '@renderer/lib/settings'
import type { NumberText } from '@shared/settings/values'
import { useQuery } from '@tanstack/react-query'
import { Link } from 'react-router'
import { DesktopSelect, DesktopToggle, SettingsRows } from '../rows'
import { SettingsCard } from '../SettingsCard'
import { updateDesktopSetting } from '../save-setting'
import { recordingSettingsWords } from './words'

/**
 * The query, findEntry and showEntry all use this key. With a different key in one of them, a
 * toggle would change a cache entry that the card does not show.
 */
const QUERY_KEY = ['calendar-list']
const DEFAULT_COLOUR = '#f97316'

/** They are the same in every language. */
const PROVIDER_NAMES: Record<string, string | undefined> = {
  google: 'Google',
  microsoft: 'Outlook',
  outlook: 'Outlook',
}

/**
 * Both provider and code must match a warning from the list before its banner appears, so a code
 * that comes with another provider shows nothing here. The provider is also the React key, which
 * allows one entry for each provider.
 */
const WARNINGS = [
  { provider: 'outlook', code: 'calendar_access_denied', text: 'settingsCalendarOutlookDenied' },
  { provider: 'google', code: 'calendar_permission_missing', text: 'settingsCalendarGoogleMissing' },
] as const

/**
 * These are offers, not limits: a stored value outside the list is added behind them as a further
 * option, so that the select can show it.
 */
const REMINDERS: NumberText[] = ['0', '1', '2', '5', '10', '15']
const TRAY_COUNTS: NumberText[] = ['1', '3', '5', '10', '20']

export function CalendarSettingsCard() {
  const { t } = useT(recordingSettingsWords)
  // The list is read anew at each visit: it changes elsewhere.
  const { data } = useQuery({ queryKey: QUERY_KEY, queryFn: listCalendars, staleTime: 0, gcTime: 0 })
  // An unset or unreadable value gives NaN and so becomes '0'. A stored '7' stays '7' and is added
  // after '15' in the options, while a stored '5' is dropped as a duplicate by the Set.
  const reminder = `${Number(useDesktopSetting('calendar_reminder_min')) || 0}` as const
  const isInTray = useDesktopSetting('calendar_in_tray') !== 'false'
  // Here 0 counts as unset as well, because it is falsy: '0' and a missing value both give '5'.
  const trayCount = `${Number(useDesktopSetting('calendar_tray_count')) || 5}` as const

  // An empty list may only mean that the cloud did not answer. The copied meetings are then still there to remind of.
  const connections = useQuery(calendarConnectionsQuery)
  // False while the list is still loading, since data is undefined then. The checks below rely on
  // this difference between empty and not yet known.
  const isEmpty = data?.calendars.length === 0
  // Needs a real answer about the connections. While that is loading or has failed, nobody is
  // called unconnected, and the card keeps its usual note.
  const isUnconnected = isEmpty && connections.data !== undefined && !isConnected(connections.data)
  // A list with calendars is shown at once. An empty one waits for the connections, or the card
  // could flash the wrong note before the answer is in.
  const isLoading = !data || (isEmpty && connections.isLoading)
  // An expired connection does not count against the settings: if one exists, the reminder and
  // tray rows stay although no account is connected now.
  const canRemind = !isUnconnected || connections.data.some(({ expired }) => expired)

  return (
    <SettingsCard
      title={t('settingsCalendar')}
      note={t(isUnconnected ? 'settingsCalendarNone' : 'settingsCalendarNote')}
      control={
        (isUnconnected || (isEmpty && data.warnings.length > 0)) && (
          <Button asChild>
            <Link to="/settings?section=connected">{t('settingsCalendarConnect')}</Link>
          </Button>
        )
      }
    >
      {WARNINGS.map(
        ({ provider, code, text }) =>
          data?.warnings.some((warning) => warning.provider === provider && warning.code === code) && (
            <NotificationBanner key={provider} intent="warning" title={t(text)} />
          ),
      )}
      {isLoading && <Skeleton className="h-12" />}
      {data && !isLoading && canRemind && (
        <SettingsRows>
          {data.calendars.map((calendar) => (
            <CalendarRow key={`${calendar.provider} ${calendar.id}`} calendar={calendar} />
          ))}
          <DesktopSelect
            id="calendar-reminder"
            label={t('settingsCalendarReminder')}
            value={reminder}
            options={[...new Set([...REMINDERS, reminder])].map((minutes) => ({
              value: minutes,
              label: t('settingsCalendarReminderName', { minutes: Number(minutes) }),
            }))}
            onChange={(minutes) => updateDesktopSetting('calendar_reminder_min', minutes)}
          />
          <DesktopToggle
            id="calendar-in-tray"
            label={t('settingsCalendarInTray')}
            checked={isInTray}
            onChange={(isOn) => updateDesktopSetting('calendar_in_tray', `${isOn}`)}
          />
          {isInTray && (
            <DesktopSelect
              id="calendar-tray-count"
              label={t('settingsCalendarTrayCount')}
              value={trayCount}
              options={[...new Set([...TRAY_COUNTS, trayCount])].map((count) => ({
                value: count,
                label: t('settingsCalendarTrayCountName', { count: Number(count) }),
              }))}
              onChange={(count) => updateDesktopSetting('calendar_tray_count', count)}
            />
          )}
        </SettingsRows>
      )}
    </SettingsCard>
  )
}

function CalendarRow({ calendar }: { calendar: CalendarEntry }) {
  const { t } = useT(recordingSettingsWords)
  const { id, provider, name, primary, color, enabled } = calendar
  const switchId = `cal-${provider}-${id}`

  async function toggle(isShown: boolean): Promise<void> {
    try {
      // The row has no state of its own. It follows the cached list, so show must change that list
      // for the switch to move.
      await writeOptimistically({
        value: isShown,
        // Reads the cache at the time of the call, because the enabled of this render may be out
        // of date after an earlier toggle. The rendered value serves when the list or the entry is
        // no longer cached.
        read: () => findEntry(calendar)?.enabled ?? enabled,
        show: (shown) => showEntry(calendar, shown),
        save: () => setCalendarShown(calendar, isShown),
      })
    } catch (error) {
      console.warn('[Calendar] visibility not saved:', error)
      notify('error', t('settingsCalendarVisibilityFailed'))
    }
  }

  // An empty colour gets the default too, because of ||. A provider without a known name is shown
  // by its raw id. The bdi element keeps a name in a right-to-left script from reordering the text
  // around it.
  return (
    <div className="flex items-center gap-3">
      <span className="size-2.5 shrink-0 rounded-round" style={{ background: color || DEFAULT_COLOUR }} />
      <label htmlFor={switchId} className="wrap-anywhere min-w-0 flex-1">
        <span className="block font-label">
          <bdi>{primary ? t('settingsCalendarPrimary', { name }) : name}</bdi>
        </span>
        <span className="block text-small text-tx2">{PROVIDER_NAMES[provider] ?? provider}</span>
      </label>
      <Switch id={switchId} checked={enabled} onCheckedChange={toggle} />
    </div>
  )
}

/** Two providers may use one id. */
const isSame = (a: CalendarEntry, b: CalendarEntry) => a.id === b.id && a.provider === b.provider

/**
 * Gives undefined when the list is not cached, which happens soon after the card is left because
 * gcTime is 0, or when the calendar is no longer in it.
 */
function findEntry(calendar: CalendarEntry): CalendarEntry | undefined {
  return queryClient.getQueryData<CalendarList>(QUERY_KEY)?.calendars.find((each) => isSame(each, calendar))
}

/**
 * Replaces the list and the one changed entry with new objects, so that React Query notices the
 * change and the row renders again. Without a cached list the updater returns undefined, and React
 * Query then leaves the cache as it is.
 */
function showEntry(calendar: CalendarEntry, enabled: boolean): void {
  queryClient.setQueryData<CalendarList>(
    QUERY_KEY,
    (list) =>
      list && {
        ...list,
        calendars: list.calendars.map((each) => (isSame(each, calendar) ? { ...each, enabled } : each)),
      },
  )
}
