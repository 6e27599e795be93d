/*
 * Takes a picture of the source that a meeting records or, failing that, of a display. The source
 * id is parsed and looked up among the current sources, then grabPicture gets either the bounds of
 * a display or a window number. A source that is gone or cannot be grabbed leads on to a display;
 * an error elsewhere is logged and gives null.
 */
import type { ScreenPicture } from '@bridge/namespaces/meeting'
import { getNotesPanelWindow } from '@main/overlays/notes-panel'
import { getShell } from '@main/shell'
import { createLogger } from '@node/log'
import type { Display } from '@shell/api'
import { grabPicture } from './grab'

const log = createLogger('Meeting')

const CAPTURE_SOURCE_ID = /^(window|screen):(\d+)(:\d+)*$/

/**
 * The pattern is anchored at both ends, so `window:12:0` passes and `window:12:0; rm` gives null.
 */
export function parseCaptureSourceId(value: unknown): { id: string; type: 'window' | 'screen' } | null {
  const match = typeof value === 'string' ? CAPTURE_SOURCE_ID.exec(value) : null
  return match && { id: match[0], type: match[1] === 'window' ? 'window' : 'screen' }
}

/** The source that the meeting records, else a display. Never rejects. */
export async function captureScreen(sourceId: unknown, displayIndex: number): Promise<ScreenPicture | null> {
  try {
    const recorded = await captureRecordedSource(sourceId)
    return recorded ?? (await grabPicture({ bounds: chooseDisplay(displayIndex).bounds, isScaledDown: true }))
  } catch (error) {
    log.error('capture-screen failed:', error)
    return null
  }
}

/** In all of the screen's pixels, since slides are read closely. */
async function captureRecordedSource(sourceId: unknown): Promise<ScreenPicture | null> {
  const id = parseCaptureSourceId(sourceId)?.id
  if (!id) return null
  const { capture, displays } = getShell()
  const source = (await capture.listSources()).find((each) => each.id === id)
  const bounds = displays.all().find((display) => display.id === source?.displayId)?.bounds
  // With no known display the number in the id is used: `window:77:0` gives 77.
  const target = bounds ? { bounds, isScaledDown: false } : { windowNumber: Number(id.split(':')[1]) }
  const picture = source ? await grabPicture(target).catch(() => null) : null
  if (!picture) log.warn(`recorded source ${id} not available; capturing the display instead`)
  return picture
}

/** Without a choice, a display on which the notes panel is not in the picture. */
function chooseDisplay(index: number): Display {
  const { displays } = getShell()
  const panel = getNotesPanelWindow()
  const panelDisplay = panel && displays.matching(panel.getBounds())
  const other = panelDisplay && displays.all().find(({ id }) => id !== panelDisplay.id)
  // An index without a display gives undefined, so the choice moves on to the display free of the
  // panel, then to the primary one.
  return displays.all()[index] ?? other ?? displays.primary()
}
