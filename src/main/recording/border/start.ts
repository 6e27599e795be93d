/*
 * Draws the border round what is being recorded, at the request of a page. Each show request first
 * removes the border before it, then chooses between following a window and framing a whole
 * display. The function that removes the present border is the only state, and a hide request, the
 * loss of the page's document and the stop of the whole service all go through it.
 */
import { recordingBorder } from '@bridge/namespaces/recorder'
import { addBreadcrumb } from '@main/diagnostics/breadcrumbs'
import { combineStops, type Stop } from '@main/lifecycle'
import { serve } from '@main/serve'
import { getShell } from '@main/shell'
import { watchDocument } from '@main/window/document-loss'
import { broadcast } from '@main/window/push'
import { createLogger } from '@node/log'
import type { Display } from '@shell/api'
import * as z from 'zod'
import type { ScreenRecordingManager } from '../screen/manager'

const log = createLogger('RecordingBorder')

/** Seen on light and dark windows alike. */
const BORDER_RGB = 0xf4483f

interface Needs {
  screenRecordings: { manager: Pick<ScreenRecordingManager, 'sessionOf'> }
}

/** Frames the recorded screen or window while it is recorded. There is one border at a time. */
export function startRecordingBorder({ screenRecordings }: Needs): Stop {
  // Null means that no border is up, which makes hiding twice harmless and leaves a single log
  // line and breadcrumb per border.
  let hideBorder: (() => void) | null = null

  function hide(): void {
    if (!hideBorder) return
    hideBorder()
    hideBorder = null
    log.info('Border hidden')
    leaveBreadcrumb('recording_border_hidden', {})
  }

  const stopServing = serve(recordingBorder, {
    showBorder: {
      args: [z.string(), z.string()],
      run: (page, sourceId, askedDisplayId) => {
        // The old border goes before the new one is made, so a second request replaces it and its
        // watch on the page ends too.
        hide()
        // This process records a whole display, also in place of a window that gave no picture.
        const recordedDisplayId = screenRecordings.manager.sessionOf(page)?.nativeCapture?.displayId
        // A window id is followed only if this process records no display for the page:
        // `window:7:0` with recorded display `b` gives a border round `b`.
        const followsWindow = !recordedDisplayId && sourceId.startsWith('window:')
        const display = resolveTargetDisplay(sourceId, recordedDisplayId ?? askedDisplayId)
        const source = {
          id: followsWindow ? sourceId : 'screen',
          name: '',
          displayId: followsWindow ? null : display.id,
        }
        const border = getShell().capture.showBorder(source, BORDER_RGB)
        // Without a border there is nothing to remove later, and the page still gets a success, so
        // a recording does not depend on its frame.
        if (!border) return { success: true }

        border.on('window-state', (state) => broadcast(recordingBorder.onCaptureWindowState, state))
        // Removing the border and ending the watch on the page are tied together, so whichever way
        // the border goes, no watch stays behind.
        hideBorder = combineStops(() => border.remove(), watchDocument(page, hide))
        const size = `${display.bounds.width}x${display.bounds.height}`
        log.info(
          followsWindow ? `Showing border round ${sourceId}` : `Showing border on display ${display.id} (${size})`,
        )
        leaveBreadcrumb('recording_border_shown', { displayId: display.id, size, sourceId, followsWindow })
        return { success: true }
      },
    },
    hideBorder: () => {
      hide()
      return { success: true }
    },
  })
  return combineStops(stopServing, hide)
}

/** The display with this id, else the one that the source's id numbers, else the primary one. */
function resolveTargetDisplay(sourceId: string, displayId: string): Display {
  const { displays } = getShell()
  const named = displays.all().find(({ id }) => id === displayId)
  const [kind, position] = sourceId.split(':')
  // The position counts only when no display was asked for. `screen:1:0` with an empty id gives
  // the second display, but with the id of an unplugged one it gives the primary display.
  const numbered = kind === 'screen' && !displayId ? displays.all()[Number(position)] : undefined
  return named ?? numbered ?? displays.primary()
}

function leaveBreadcrumb(message: string, data: Record<string, unknown>): void {
  addBreadcrumb({ category: 'recording-border', message, data })
}
