/** Reads the saved state, and keeps the window on a screen. Apart from `saved-state.ts`, which is loaded before the schemas are. */

import { getShell } from '@main/shell'
import { parseJsonAs } from '@shared/schemas'
import type { ShellWindow } from '@shell/api'
import * as z from 'zod'
import { type Placement, resolveWindowPlacement, type WindowState } from './placement'
import { readSettingOrNone } from './read-setting'
import { MAIN_WINDOW_STATE_SETTING_KEY } from './saved-state'

const pixels = z.number().transform(Math.round)
const length = pixels.refine((value) => value > 0)
const flag = z.boolean().catch(false)
const windowState = z.object({
  bounds: z.object({ x: pixels, y: pixels, width: length, height: length }),
  isMaximized: flag,
  isFullScreen: flag,
})

export function parseWindowState(text: string | null): WindowState | null {
  return parseJsonAs(windowState, text)
}

export function mainWindowPlacement(): Placement {
  return placementOf(parseWindowState(readSettingOrNone(MAIN_WINDOW_STATE_SETTING_KEY, 'the saved window state')))
}

/** Whatever shows the window: the system moves no hidden window away from a screen that is unplugged. */
export function returnToScreenOnShow(window: ShellWindow): void {
  const readScreens = () => JSON.stringify(getShell().displays.all())
  let screensWhenHidden = readScreens()
  window.on('hide', () => {
    screensWhenHidden = readScreens()
  })
  window.on('show', () => {
    // The person may have pushed it over the edge of a screen.
    if (readScreens() === screensWhenHidden) return
    const isMaximized = window.isMaximized()
    const { restored, bounds } = placementOf({ bounds: window.getNormalBounds(), isMaximized, isFullScreen: false })
    if (restored) return
    window.setBounds(bounds)
    if (isMaximized) window.maximize()
  })
}

function placementOf(state: WindowState | null): Placement {
  const { displays } = getShell()
  const workAreas = displays.all().map((display) => display.workArea)
  return resolveWindowPlacement(state, workAreas, displays.primary().workArea)
}
