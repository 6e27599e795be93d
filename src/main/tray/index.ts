/** The application's presence while its window is away. */

import { tray as trayNamespace } from '@bridge/namespaces/tray'
import * as schemas from '@bridge/schemas/tray'
import { onCalendarEventsUpdated } from '@main/database/cache/calendar-events'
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
import { onUserChanged } from '@main/session'
import { getShell } from '@main/shell'
import { onMainStringsChanged } from '@main/strings'
import { isMainWindowInView, showMainWindowAt } from '@main/window/main-window'
import * as z from 'zod'
import { dockClickTarget, setDockBadge } from './dock'
import { stillTrayIcon } from './icon'
import { buildTrayMenu } from './menu'
import { MovingBars } from './moving-bars'
import { startSyncFailurePolling } from './sync-failures'
import { computeTrayTooltip } from './tooltip'

export function startTray(): () => void {
  const { app, dock, tray: trayArea } = getShell()
  const tray = trayArea.create(stillTrayIcon(false))
  const bars = new MovingBars(tray, refresh)
  let syncFailureCount = 0

  function refresh(): void {
    const recording = isRecording()
    const finalizing = getFinalizingState()
    tray.setMenu(buildTrayMenu(recording))
    tray.setToolTip(
      computeTrayTooltip({ isDevProfile: !app.isPackaged, isRecording: recording, finalizing, syncFailureCount }),
    )
    if (!bars.sync(recording && isFlowOverlaysEnabled())) tray.setImage(stillTrayIcon(recording))
    setDockBadge(app.platform, dock, recording)
  }

  function showSyncFailures(count: number): void {
    if (count === syncFailureCount) return
    syncFailureCount = count
    refresh()
  }

  serveTray()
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

function followDockClick(): void {
  const meetingLive = getRecordingState().kind === 'meeting'
  showMainWindowAt(dockClickTarget({ meetingLive, windowInSight: isMainWindowInView() }))
}

/** Takes the pages' reports of recording and saving. */
function serveTray(): void {
  serve(trayNamespace, {
    updateRecordingState: { args: [z.boolean()], run: (_, recording) => setTrayRecordingFlag(recording) },
    updateFinalizingState: {
      args: [schemas.finalizingState],
      run: (caller, state) => setFinalizingState(state, caller),
    },
  })
}
