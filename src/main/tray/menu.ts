/*
 * Builds the tray's menu as plain data from the state at the moment of the call: whether something
 * records, whether a meeting runs, and the next calendar events. Nothing is kept between calls, so
 * a menu that should show the current time or events has to be built again. Labels come from the
 * overlay settings first and from the application's strings otherwise. Trouble with reading the
 * events leaves the rest of the menu usable.
 */
import { tray } from '@bridge/namespaces/tray'
import { getUpcomingCalendarEvents } from '@main/database/cache/calendar-events'
import { getDatabase } from '@main/database/connection'
import { holdsCachesOfAnotherUser } from '@main/database/permissions'
import { getSetting } from '@main/database/settings'
import { ABOUT_ROUTE } from '@main/menu'
import { getOverlayTrayLabel } from '@main/overlays/config'
import { getPausedTime, getRecordingState } from '@main/recording/state'
import { getCurrentUserId } from '@main/session'
import { getShell } from '@main/shell'
import { getMainStringsLocale, mainText } from '@main/strings'
import { runTrayUpdateCheck } from '@main/updates'
import { showMainWindowAt, toggleRecording } from '@main/window/main-window'
import { followTimeZone } from '@node/time-zone'
import { fillMainString, type MainStringKey } from '@shared/main-strings'
import { safeLocale } from '@shared/messages/locale'
import { clockText } from '@shared/time/clock'
import { SECOND } from '@shared/time/durations'
import type { MenuItem } from '@shell/api'

/**
 * Maps the short names used here, which `getOverlayTrayLabel` takes too, to keys of the
 * application's strings. `satisfies` has the compiler check the keys and still keeps the exact
 * names for `word`.
 */
const WORDS = {
  show: 'trayShow',
  record: 'trayRecord',
  stop: 'trayStop',
  quickNote: 'trayQuickNote',
  upNext: 'trayUpNext',
  noUpcoming: 'trayNoUpcoming',
  settings: 'traySettings',
  checkUpdates: 'trayCheckUpdates',
  about: 'menuAbout',
  quit: 'trayQuit',
} satisfies Record<string, MainStringKey>

/** Opens the running meeting again; it never starts a new one. */
export const LIVE_MEETING_ROUTE = '/record?tab=meeting&reattach=1'

const SEPARATOR: MenuItem = { type: 'separator' }
/**
 * Counts the ellipsis too: a title of 41 characters becomes 39 and the mark, one of 40 stays
 * whole.
 */
const MAX_TITLE_LENGTH = 40

/**
 * The part of a calendar event that the menu needs; `start_time` goes into `Date` and so is in
 * milliseconds.
 */
interface TrayEventRow {
  id: string
  title: string
  start_time: number
}

const DEFAULT_COUNT = 5
/**
 * Keeps a large stored number from filling the screen with events.
 */
const MAX_COUNT = 20

export function buildTrayMenu(isRecording: boolean): MenuItem[] {
  return [
    { label: word('show'), click: () => showMainWindowAt() },
    { label: isRecording ? stopLabel() : word('record'), click: () => toggleRecording(tray.onToggleRecording) },
    // Without a meeting it would be the line above: each meeting begins with its notes.
    ...(getRecordingState().kind === 'meeting'
      ? [{ label: word('quickNote'), click: () => showMainWindowAt(LIVE_MEETING_ROUTE) }]
      : []),
    SEPARATOR,
    ...calendarItems(),
    { label: word('settings'), click: () => showMainWindowAt('/settings') },
    { label: word('checkUpdates'), click: runTrayUpdateCheck },
    { label: word('about'), click: () => showMainWindowAt(ABOUT_ROUTE) },
    SEPARATOR,
    { label: word('quit'), click: () => getShell().app.quit() },
  ]
}

/**
 * Falls back only on null or undefined; an empty overlay label would be used as it is.
 */
function word(name: keyof typeof WORDS): string {
  return getOverlayTrayLabel(name) ?? mainText(WORDS[name])
}

/** With the time that the recording has taken when the menu opens. */
function stopLabel(): string {
  const label = getOverlayTrayLabel('stopWithTime')
  const { startedAt } = getRecordingState()
  // Without a label that has room for the time, or without a known start, the plain word for
  // stopping is shown.
  if (!label || startedAt === undefined) return word('stop')
  // During a pause the clock stands at `pausedAt`, else it runs to now. Started at 0, with 120,000
  // ms paused and now at 600,000, it shows 480 seconds; paused at 300,000 instead, 180.
  const { pausedAt = Date.now(), pausedMs = 0 } = getPausedTime()
  return fillMainString(label, { time: clockText((pausedAt - startedAt - pausedMs) / SECOND) })
}

function calendarItems(): MenuItem[] {
  const events = trayUpcomingEvents()
  // Null drops the whole section with its separator, while an empty list still shows the heading
  // that nothing is coming up.
  if (!events) return []
  // Comes before the events are formatted, since both their times and the test for today depend on
  // the local time zone.
  followTimeZone()
  const heading = { label: word(events.length > 0 ? 'upNext' : 'noUpcoming'), enabled: false }
  return [heading, ...events.map(eventItem), SEPARATOR]
}

function eventItem({ title, start_time }: TrayEventRow): MenuItem {
  // Line breaks and runs of spaces would spoil a one-line label. Spreading splits by code points,
  // so the cut cannot halve an emoji made of two code units.
  const letters = [...title.replaceAll(/\s+/g, ' ').trim()]
  const shortTitle = letters.length > MAX_TITLE_LENGTH ? [...letters.slice(0, MAX_TITLE_LENGTH - 1), '…'] : letters
  return {
    label: `${formatTrayEventTime(start_time, Date.now(), getMainStringsLocale())}  ${shortTitle.join('')}`,
    // Opens the calendar as a whole, not the event clicked on.
    click: () => showMainWindowAt('/calendar'),
  }
}

/** Null when the tray shows no calendar: it is switched off, or nobody is signed in whose calendar it would be. */
function trayUpcomingEvents(): TrayEventRow[] | null {
  const userId = getCurrentUserId()
  if (!userId || getSetting('calendar_in_tray') === 'false') return null
  // A missing setting parses to NaN and gives 5; '0' is raised to 1 and '50' lowered to 20.
  const asked = Number.parseInt(getSetting('calendar_tray_count') ?? '', 10)
  const count = Number.isFinite(asked) ? Math.min(MAX_COUNT, Math.max(1, asked)) : DEFAULT_COUNT
  try {
    // The cached events may still be those of another user, so none are shown rather than someone
    // else's.
    if (holdsCachesOfAnotherUser(getDatabase(), userId)) return []
    return getUpcomingCalendarEvents(getDatabase(), count).map(({ id, title, startTime }) => ({
      id,
      title,
      start_time: startTime,
    }))
  } catch {
    // An unreadable database looks like an empty calendar, so the menu still opens with its other
    // items.
    return []
  }
}

/** The time alone for today, else with the weekday. */
export function formatTrayEventTime(start: number, now: number, locale: string): string {
  const day = new Date(start)
  const tag = safeLocale(locale)
  const time = day.toLocaleTimeString(tag, { timeStyle: 'short' })
  // Compares calendar days, not a span of hours: at 23:50 an event at 00:10 already gets its
  // weekday.
  const isToday = day.toDateString() === new Date(now).toDateString()
  return isToday ? time : `${day.toLocaleDateString(tag, { weekday: 'short' })} ${time}`
}
