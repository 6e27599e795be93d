/** The application's presence while its window is away. */

import { type FinalizingState, tray as trayNamespace } from '@bridge/namespaces/tray'
import * as schemas from '@bridge/schemas/tray'
import { onCalendarEventsUpdated } from '@main/database/cache/calendar-events'
import { getDatabase } from '@main/database/connection'
import type { Db } from '@main/database/statements'
import { countTrayDotPermanentFailuresForUser } from '@main/database/sync/cloud-sync-queue'
import { combineStops } from '@main/lifecycle'
import { isFlowOverlaysEnabled, onOverlayConfigChanged } from '@main/overlays/config'
import {
  getFinalizingState,
  isRecording,
  onRecordingActivityChanged,
  setFinalizingState,
  setTrayRecordingFlag,
} from '@main/recording/is-recording'
import { getRecordingState } from '@main/recording/state'
import { serve } from '@main/serve'
import { getCurrentUserId, onUserChanged } from '@main/session'
import { getShell } from '@main/shell'
import {
  countedMainText,
  getMainStrings,
  getMainStringsLocale,
  mainText,
  onMainStringsChanged,
  pluralLocaleOf,
} from '@main/strings'
import { isMainWindowInView, showMainWindowAt } from '@main/window/main-window'
import { createLogger } from '@node/log'
import type { Platform } from '@shared/launch-values'
import { DEFAULT_MAIN_STRINGS, type MainStrings } from '@shared/main-strings'
import { SECOND } from '@shared/time/durations'
import type { Shell } from '@shell/api'
import * as z from 'zod'
import { stillTrayIcon } from './icon'
import { buildTrayMenu, LIVE_MEETING_ROUTE } from './menu'
import { MovingBars } from './moving-bars'

/**
 * Everything the tooltip depends on, gathered by `refresh`, so that the text can be computed
 * without reading any state.
 */
interface TrayStatus {
  isDevProfile: boolean
  isRecording: boolean
  finalizing: FinalizingState
  syncFailureCount: number
}

const log = createLogger('Main')

/** Lets the database and the sign-in settle. */
const FIRST_POLL_MS = 3 * SECOND
/**
 * Counted from one poll to the next, so with the first delay the count is read about 3, 13 and 23
 * seconds after the start.
 */
const POLL_INTERVAL_MS = 10 * SECOND

/**
 * Nearly every change leads to `refresh`, which reads the current state and redraws everything
 * from it; only the failure count is kept here, because it is polled. The returned function undoes
 * all of it.
 */
export function startTray(): () => void {
  const { app, dock, tray: trayArea } = getShell()
  const tray = trayArea.create(stillTrayIcon(false))
  const bars = new MovingBars(tray, refresh)
  let syncFailureCount = 0

  // Takes no arguments and may be called at any time and any number of times, which is why so many
  // different events can share it.
  function refresh(): void {
    const recording = isRecording()
    const finalizing = getFinalizingState()
    tray.setMenu(buildTrayMenu(recording))
    tray.setToolTip(
      computeTrayTooltip({ isDevProfile: !app.isPackaged, isRecording: recording, finalizing, syncFailureCount }),
    )
    // The moving bars draw the icon themselves while they run. The still image is set only when
    // `sync` says they do not, else the two would overwrite each other.
    if (!bars.sync(recording && isFlowOverlaysEnabled())) tray.setImage(stillTrayIcon(recording))
    setDockBadge(app.platform, dock, recording)
  }

  function showSyncFailures(count: number): void {
    // Polling reports the same number again and again; without this check the menu and icon would
    // be rebuilt every ten seconds.
    if (count === syncFailureCount) return
    syncFailureCount = count
    refresh()
  }

  serveTray()
  // Shows the right state at once, since the subscriptions below report only later changes.
  refresh()
  return combineStops(
    onRecordingActivityChanged(refresh),
    onMainStringsChanged(refresh),
    onOverlayConfigChanged(refresh),
    onUserChanged(refresh),
    onCalendarEventsUpdated(refresh),
    // No event says that a meeting has begun.
    tray.on('menu-will-show', () => tray.setMenu(buildTrayMenu(isRecording()))),
    tray.on('activate', () => showMainWindowAt()),
    app.on('activate', followDockClick),
    startSyncFailurePolling(showSyncFailures),
    () => bars.stop(),
    () => setDockBadge(app.platform, dock, false),
    () => tray.destroy(),
  )
}

/**
 * Brings the window forward in any case. The route is undefined without a live meeting or with the
 * window in view, and the page then stays where it is.
 */
function followDockClick(): void {
  const meetingLive = getRecordingState().kind === 'meeting'
  showMainWindowAt(dockClickTarget({ meetingLive, windowInSight: isMainWindowInView() }))
}

/** Takes the pages' reports of recording and saving. */
function serveTray(): void {
  // Both handlers pass the caller along with its report, so the state is recorded together with
  // the page it came from.
  serve(trayNamespace, {
    updateRecordingState: { args: [z.boolean()], run: (caller, recording) => setTrayRecordingFlag(recording, caller) },
    updateFinalizingState: {
      args: [schemas.finalizingState],
      run: (caller, state) => setFinalizingState(state, caller),
    },
  })
}

/**
 * Saving outranks the rest: while it runs, neither the recording nor failed syncs are mentioned.
 */
function computeTrayTooltip({ isDevProfile, isRecording, finalizing, syncFailureCount }: TrayStatus): string {
  const brand = isDevProfile ? 'Quorvel [DEV]' : 'Quorvel'
  if (finalizing.active) {
    const { percent } = finalizing
    // At 0 percent the text without a number is used, so the tooltip does not open with a progress
    // that says nothing.
    const saving = mainText(percent > 0 ? 'trayTooltipFinalizingPercent' : 'trayTooltipFinalizing', { percent })
    return [brand, saving, mainText('trayTooltipSafeToClose')].join(' - ')
  }
  const failures = formatTraySyncFailureTooltip(syncFailureCount, getMainStrings(), getMainStringsLocale())
  // Parts that do not apply are false or empty and are dropped before joining, so no stray dash is
  // left. Idle and without failures, only the name remains.
  return [`${brand} Desktop`, isRecording && mainText('trayTooltipRecording'), failures].filter(Boolean).join(' - ')
}

/**
 * An empty text for zero or less, which the tooltip leaves out.
 */
export function formatTraySyncFailureTooltip(
  count: number,
  strings: MainStrings = DEFAULT_MAIN_STRINGS,
  locale = 'en',
) {
  if (count <= 0) return ''
  // The language decides what takes the singular: English only 1, Russian also 21. Every category
  // other than 'one', such as the Polish 'few' for 3, shares the second text.
  const isOne = new Intl.PluralRules(pluralLocaleOf('traySyncFailureOne', strings, locale)).select(count) === 'one'
  return countedMainText(isOne ? 'traySyncFailureOne' : 'traySyncFailureOther', count, strings, locale)
}

/** Reports, again and again, how many of the user's sync jobs have failed for good. Returns its stop. */
function startSyncFailurePolling(report: (count: number) => void): () => void {
  const poll = () => {
    // The next poll is arranged before this one does its work, so an error thrown below does not
    // end the chain. `timer` holds the newest handle, the one that the stop has to clear.
    timer = setTimeout(poll, POLL_INTERVAL_MS).unref()
    const count = pollSyncFailureCount()
    // An unreadable count leaves the last known one on show instead of clearing it.
    if (count !== null) report(count)
  }
  // Declared after `poll`, which assigns to it; that works because the first call comes only
  // seconds later.
  let timer = setTimeout(poll, FIRST_POLL_MS).unref()
  return () => clearTimeout(timer)
}

/** Null when the count cannot be read. */
function pollSyncFailureCount(): number | null {
  const userId = getCurrentUserId()
  // Signed out is a known zero, not an unknown count, so failures of the previous user vanish from
  // the tooltip.
  if (!userId) return 0
  // Declared outside the `try` so that the log can tell a database that could not be had from a
  // query that failed.
  let db: Db | undefined
  try {
    db = getDatabase()
    return countTrayDotPermanentFailuresForUser(db, userId)
  } catch (error) {
    log.warn(`sync-failure poll${db ? ' query failed' : ': DB not ready'} (non-fatal):`, error)
    return null
  }
}

function dockBadgeFor(isRecording: boolean): string {
  return isRecording ? '●' : ''
}

function setDockBadge(platform: Platform, dock: Shell['dock'], isRecording: boolean): void {
  // The badge belongs to the macOS dock; on other platforms the call is skipped.
  if (platform !== 'darwin') return
  try {
    dock.setBadge(dockBadgeFor(isRecording))
  } catch {
    // The badge is decoration.
  }
}

/** A click while the person works in the window never moves its page. */
function dockClickTarget({ meetingLive, windowInSight }: { meetingLive: boolean; windowInSight: boolean }) {
  return meetingLive && !windowInSight ? LIVE_MEETING_ROUTE : undefined
}
