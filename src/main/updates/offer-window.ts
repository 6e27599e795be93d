import { getNotesPanelWindow } from '@main/overlays/notes-panel'
import { getShell } from '@main/shell'
import { getMainWindow } from '@main/window/main-window'
import type { ShellWindow } from '@shell/api'

/** Where the person is most likely to look after a meeting. */
export function updateOfferWindow(): ShellWindow | null {
  const main = getMainWindow()
  const panel = getNotesPanelWindow()
  const focused = getShell().windows.focused()
  if (focused && (focused === main || focused === panel)) return focused
  return panel?.isVisible() ? panel : main
}
