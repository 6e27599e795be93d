import { appWindow } from '@bridge/namespaces/window'
import * as schemas from '@bridge/schemas/window'
import type { Stop } from '@main/lifecycle'
import { serve } from '@main/serve'
import * as z from 'zod'
import { serveFind } from './input/find'
import { getMainWindow, resetMainWindowSize } from './main-window'
import { forwardPowerEvents } from './power-events'
import { serveRoutes } from './routes'
import { snapWindow } from './snap'

/** What a page can ask about the window that it is shown in. */
export function startWindows(): Stop {
  serve(appWindow, {
    isMaximized: ({ window }) => window.isMaximized(),
    toggleMaximize: ({ window }) => (window.isMaximized() ? window.unmaximize() : window.maximize()),
    minimize: ({ window }) => window.minimize(),
    close: ({ window }) => window.close(),
    setAlwaysOnTop: { args: [z.boolean()], run: ({ window }, on) => window.setAlwaysOnTop(on) },
    snap: { args: [schemas.snapPosition], run: ({ window }, position) => snapWindow(window, position) },
    resetSize: resetMainWindowSize,
  })
  serveFind()
  serveRoutes(getMainWindow)
  return forwardPowerEvents()
}
