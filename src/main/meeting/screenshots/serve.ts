/*
 * Answers a page's wish for a picture of the meeting, saves pictures that a page sends, and
 * remembers which display each page has chosen. The choice lives in memory, per page, until its
 * document is lost, and captureScreen receives it as an index. The recorded source is tried first,
 * then the chosen display, then one without the notes panel. Taking a picture stores nothing: the
 * page gets it back and has to send it to saveScreenshot to keep it.
 */
import { randomUUID } from 'node:crypto'
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { meetingScreenshots, type ScreenPicture } from '@bridge/namespaces/meeting'
import { getOwnFolder } from '@main/files/own-folders'
import { OWNER_ONLY_FILE, OWNER_ONLY_FOLDER, writeWholeFile } from '@main/files/whole-file'
import { getNotesPanelWindow } from '@main/overlays/notes-panel'
import { serve } from '@main/serve'
import { getShell } from '@main/shell'
import { watchDocument } from '@main/window/document-loss'
import { createLogger } from '@node/log'
import type { Display, ShellPage } from '@shell/api'
import * as z from 'zod'
import { isSessionId } from '../recovery/files'
import { INVALID_SESSION_ID } from '../recovery/live-state'
import { grabPicture } from './grab'

/**
 * No array has an element at -1, so chooseDisplay passes on to its other candidates; 0 would mean
 * the first display.
 */
const NO_DISPLAY_CHOSEN = -1

const log = createLogger('Meeting')

const CAPTURE_SOURCE_ID = /^(window|screen):(\d+)(:\d+)*$/

export function serveScreenshots(): void {
  /** A page that is loaded anew has no choice, and shows none. */
  const chosenDisplays = new Map<ShellPage, number>()
  // A source id of the wrong type becomes undefined and leads to a display, and a wrong session id
  // becomes empty and gets the error reply, so neither fails the call as a whole.
  serve(meetingScreenshots, {
    captureScreen: {
      args: [z.string().optional().catch(undefined)],
      run: (page, sourceId) => captureScreen(sourceId, chosenDisplays.get(page) ?? NO_DISPLAY_CHOSEN),
    },
    saveScreenshot: { args: [z.string().catch(''), z.string()], run: (_, id, dataUrl) => saveScreenshot(id, dataUrl) },
    setCaptureDisplay: {
      args: [z.int()],
      run: (page, index) => {
        // Watches only while no choice is stored, so choosing repeatedly does not add a watcher
        // each time. Losing the document removes the entry, and the next choice watches anew.
        if (!chosenDisplays.has(page)) watchDocument(page, () => chosenDisplays.delete(page))
        chosenDisplays.set(page, index)
        // The index is stored unchecked; one beyond this count is simply passed over when a
        // picture is taken.
        return { displayCount: getShell().displays.all().length }
      },
    },
  })
}

async function saveScreenshot(meetingSessionId: string, dataUrl: string) {
  // Must come before the join, since the id becomes a folder name: `../m1` would lead out of the
  // meeting folder.
  if (!isSessionId(meetingSessionId)) return { error: INVALID_SESSION_ID }
  const folder = join(getOwnFolder('meeting'), meetingSessionId, 'images')
  // A random name lets several saves for one meeting run at once without overwriting each other.
  const imageId = randomUUID()
  const filePath = join(folder, `${imageId}.png`)
  // Also succeeds when the folder is there already; the mode then changes nothing, as it applies
  // to folders being made.
  await mkdir(folder, { recursive: true, mode: OWNER_ONLY_FOLDER })
  // Only a leading data prefix is cut off, so bare base64 is accepted too. The file is named
  // `.png` whatever type the prefix states.
  const bytes = Buffer.from(dataUrl.replace(/^data:image\/\w+;base64,/, ''), 'base64')
  await writeWholeFile(filePath, bytes, { mode: OWNER_ONLY_FILE })
  return { imageId, filePath }
}

function parseCaptureSourceId(value: unknown): { id: string; type: 'window' | 'screen' } | null {
  const match = typeof value === 'string' ? CAPTURE_SOURCE_ID.exec(value) : null
  return match && { id: match[0], type: match[1] === 'window' ? 'window' : 'screen' }
}

/** The source that the meeting records, else a display. Never rejects. */
async function captureScreen(sourceId: unknown, displayIndex: number): Promise<ScreenPicture | null> {
  try {
    // A null here means that there was no usable source, and only then is a display grabbed.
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
  // Asked anew for each picture, since a window may have closed after the page learned its id.
  const source = (await capture.listSources()).find((each) => each.id === id)
  const bounds = displays.all().find((display) => display.id === source?.displayId)?.bounds
  // A source on a known display is shot as that display's full area, so `screen:1:0` needs no
  // number; otherwise the second part of the id names the window.
  const target = bounds ? { bounds, isScaledDown: false } : { windowNumber: Number(id.split(':')[1]) }
  // The failure is swallowed here so that the display still gets its turn; left to captureScreen's
  // catch it would end in null.
  const picture = source ? await grabPicture(target).catch(() => null) : null
  if (!picture) log.warn(`recorded source ${id} not available; capturing the display instead`)
  return picture
}

/** Without a choice, a display on which the notes panel is not in the picture. */
function chooseDisplay(index: number): Display {
  const { displays } = getShell()
  const panel = getNotesPanelWindow()
  // Without a panel both this and `other` are empty, and the primary display is taken unless one
  // was chosen.
  const panelDisplay = panel && displays.matching(panel.getBounds())
  const other = panelDisplay && displays.all().find(({ id }) => id !== panelDisplay.id)
  return displays.all()[index] ?? other ?? displays.primary()
}
