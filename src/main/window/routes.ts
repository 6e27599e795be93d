/** Routes for the main window's page. One that comes while the page is not listening is kept until it is. */
import { nav, routeListeners } from '@bridge/namespaces/nav'
import { serve } from '@main/serve'
import type { ShellWindow } from '@shell/api'
import { safeSend } from './push'
import { Subscribers } from './subscribers'

const listeners = new Subscribers()
let heldRoute: string | null = null

export function sendRoute(mainWindow: ShellWindow | null, route: string): void {
  safeSend(mainWindow, nav.onNavigateTo, route)
  heldRoute = isListening(mainWindow) ? null : route
}

/** Whether the page has loaded far enough to take what the main process asks of it. */
export function isListening(mainWindow: ShellWindow | null): boolean {
  return mainWindow !== null && listeners.has(mainWindow.page)
}

export function serveRoutes(getMainWindow: () => ShellWindow | null): void {
  serve(routeListeners, {
    subscribe: (page) => {
      listeners.add(page)
      if (heldRoute && page.window === getMainWindow()) sendRoute(page.window, heldRoute)
    },
    unsubscribe: (page) => listeners.remove(page),
  })
}
