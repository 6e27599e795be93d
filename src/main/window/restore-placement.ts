/** Reads the saved state. Apart from `saved-state.ts`, which is loaded before the schemas are. */

import { getShell } from '@main/shell'
import { parseJsonAs } from '@shared/schemas'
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
  const { displays } = getShell()
  const workAreas = displays.all().map((display) => display.workArea)
  const saved = parseWindowState(readSettingOrNone(MAIN_WINDOW_STATE_SETTING_KEY, 'the saved window state'))
  return resolveWindowPlacement(saved, workAreas, displays.primary().workArea)
}
