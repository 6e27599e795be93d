import { find } from '@bridge/namespaces/find'
import { powerMonitor } from '@bridge/namespaces/power-monitor'
import { appWindow, type SnapPosition } from '@bridge/namespaces/window'
import { search } from '@bridge/schemas/find'
import { snapPosition } from '@bridge/schemas/window'
import { combineStops, type Stop } from '@main/lifecycle'
import { serve } from '@main/serve'
import { getShell } from '@main/shell'
import type { FindResult } from '@shared/find-result'
import { centreOf, type Rectangle } from '@shared/geometry'
import type { ShellPage, ShellWindow } from '@shell/api'
import * as z from 'zod'
import { getMainWindow, resetMainWindowSize } from './main-window'
import { MAIN_WINDOW_MIN_SIZE } from './placement'
import { broadcast, safeSend } from './push'
import { serveRoutes } from './routes'

/** Which of how many columns of the work area. */
const COLUMNS: Record<Exclude<SnapPosition, 'restore'>, { index: number; count: number }> = {
  'left-half': { index: 0, count: 2 },
  'right-half': { index: 1, count: 2 },
  'left-third': { index: 0, count: 3 },
  'right-third': { index: 2, count: 3 },
  full: { index: 0, count: 1 },
}

/** From before the first snap of a chain. */
let previousBounds: Rectangle | null = null

/** What a page can ask about the window that it is shown in. */
export function startWindows(): Stop {
  serve(appWindow, {
    isMaximized: ({ window }) => window.isMaximized(),
    toggleMaximize: ({ window }) => (window.isMaximized() ? window.unmaximize() : window.maximize()),
    minimize: ({ window }) => window.minimize(),
    close: ({ window }) => window.close(),
    setAlwaysOnTop: { args: [z.boolean()], run: ({ window }, on) => window.setAlwaysOnTop(on) },
    snap: { args: [snapPosition], run: ({ window }, position) => snapWindow(window, position) },
    resetSize: resetMainWindowSize,
  })
  serveFind()
  serveRoutes(getMainWindow)
  return forwardPowerEvents()
}

export function snapWindow(window: ShellWindow, position: SnapPosition): void {
  if (position === 'restore') {
    if (previousBounds) window.setBounds(previousBounds)
    previousBounds = null
    return
  }
  const { index, count } = COLUMNS[position]
  const { x, y, width, height } = getShell().displays.nearest(centreOf(window.getBounds())).workArea
  previousBounds ??= window.getNormalBounds()
  // A column can be narrower than the window may be; the window then grows towards the middle of the screen.
  const snappedWidth = Math.max(Math.floor(width / count), MAIN_WINDOW_MIN_SIZE.width)
  const offset = Math.max(0, Math.min(Math.floor((width * index) / count), width - snappedWidth))
  window.setBounds({ x: x + offset, y, width: snappedWidth, height })
}

/** Tells every page when the computer sleeps or wakes and when its screen is locked, so that a recording can react. */
function forwardPowerEvents(): Stop {
  const { power } = getShell()
  const events = ['suspend', 'resume', 'lock-screen', 'unlock-screen'] as const
  return combineStops(
    ...events.map((event) => power.on(event, () => broadcast(powerMonitor.subscribe, { event, at: Date.now() }))),
  )
}

function serveFind(): void {
  const searching = new WeakSet<ShellPage>()
  serve(find, {
    start: {
      args: [search],
      run: (page, { text, ...options }) => {
        if (!searching.has(page)) {
          searching.add(page)
          page.on('found-in-page', (result) =>
            safeSend(page, find.onResult, toFindInPageResult(result, page.getZoomFactor())),
          )
        }
        return page.findInPage(text, options)
      },
      refuse: (page) => {
        page.stopFindInPage()
        return null
      },
    },
    stop: (page) => page.stopFindInPage(),
  })
}

/** In the units of the page, which knows nothing of its zoom. */
function toFindInPageResult(result: FindResult, zoomFactor: number): FindResult {
  if (!result.selectionArea) return result
  const { x, y, width, height } = result.selectionArea
  const selectionArea = { x: x / zoomFactor, y: y / zoomFactor, width: width / zoomFactor, height: height / zoomFactor }
  return { ...result, selectionArea }
}
