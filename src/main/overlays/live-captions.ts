/*
 * Collects caption frames from the pages that publish them and shows the newest source's frame in
 * one overlay window. Frames come in through `publish`, go to the window when they belong to the
 * last source in the list, and can also be fetched through `frame`, which a page needs for what
 * was published before it opened. Whether captions are available or open follows from the list and
 * the window, and is broadcast when it changes. Settings and place are read once into shared
 * memory, changed there, and written back after a short delay or when the stop from `start` runs.
 */
import { type LiveCaptionsState, liveCaptions } from '@bridge/namespaces/live-captions'
import { getDatabase } from '@main/database/connection'
import { getSetting } from '@main/database/settings'
import { recordSystemEvent } from '@main/database/system-events'
import { combineStops, type Stop } from '@main/lifecycle'
import { changeSetting } from '@main/settings'
import { getShell } from '@main/shell'
import { watchDocument } from '@main/window/document-loss'
import { bringForward } from '@main/window/overlays'
import { broadcast, safeSend } from '@main/window/push'
import { createLogger } from '@node/log'
import type { CaptionSettings, LiveCaptionFrame } from '@shared/captions/frame'
import { LEGACY_CAPTION_FONT_PX, parseCaptionSettings } from '@shared/captions/settings'
import { errorMessage } from '@shared/errors'
import type { Rectangle, Size } from '@shared/geometry'
import { parseJson } from '@shared/json'
import type { ShellPage, ShellWindow } from '@shell/api'
import * as z from 'zod'
import { createOverlayWindow } from './overlay-window'
import { CAPTION_WINDOW_MIN, clampCaptionSize, placeCaptions, resizeAnchored } from './placement'

const SAVE_DELAY_MS = 400
const MAX_SIDE = 20_000

const log = createLogger('live-captions')

interface Source {
  page: ShellPage
  name: string
  frame: LiveCaptionFrame
}

/**
 * One field that is missing, out of range or not a number turns the whole place into null, and the
 * window is then placed as if it had never been moved. The limits are checked before rounding.
 */
const storedBounds = z
  .object({
    x: z.number().transform(Math.round),
    y: z.number().transform(Math.round),
    width: z.number().min(CAPTION_WINDOW_MIN.width).max(MAX_SIDE).transform(Math.round),
    height: z.number().min(CAPTION_WINDOW_MIN.height).max(MAX_SIDE).transform(Math.round),
  })
  .nullable()
  .catch(null)

/** The captions window. It shows the words of the newest recording that publishes any, and closes after the last one. */
export class LiveCaptions {
  /** In the order in which they began. */
  #sources: Source[] = []
  readonly #watched = new Map<ShellPage, Stop>()
  #window: ShellWindow | null = null
  #stored: { settings: CaptionSettings; bounds: Rectangle | null } | null = null
  #saveTimer: NodeJS.Timeout | undefined
  #isPlacing = false

  start(): Stop {
    return combineStops(
      getShell().displays.on('changed', () => this.#keepOnScreen()),
      () => this.#saveNow(),
      () => this.close(),
    )
  }

  get state(): LiveCaptionsState {
    return { available: this.#sources.length > 0, open: this.#window !== null }
  }

  get frame(): LiveCaptionFrame | null {
    return this.#sources.at(-1)?.frame ?? null
  }

  get settings(): CaptionSettings {
    return this.#read().settings
  }

  isWindowOf(page: ShellPage): boolean {
    return page === this.#window?.page
  }

  /** Null ends a source. */
  publish(page: ShellPage, name: string, frame: LiveCaptionFrame | null): void {
    if (this.isWindowOf(page)) return
    const isSame = (source: Source) => source.page === page && source.name === name
    if (!frame) {
      this.#remove(isSame)
      return
    }
    const known = this.#sources.find(isSame)
    // A known source keeps its position in the list, so a late frame from an older one does not
    // bring it to the front.
    if (known) known.frame = frame
    else this.#add({ page, name, frame })
    // Holds by identity only if this source is the newest; frames of the others are just stored
    // until their turn.
    if (this.frame === frame) safeSend(this.#window, liveCaptions.onFrame, frame)
  }

  /** Opens the window on the screen of the page that asks. */
  toggle(page: ShellPage): { ok: true; open: boolean } | { ok: false; reason: 'not-live' | 'failed' } {
    if (this.#window) {
      this.close()
      return { ok: true, open: false }
    }
    if (this.#sources.length === 0) return { ok: false, reason: 'not-live' }
    try {
      this.#window = this.#open(page.window)
    } catch (error) {
      recordCaptionsEvent('live_captions_open_failed', 'error', { message: errorMessage(error) })
      return { ok: false, reason: 'failed' }
    }
    this.#tellState()
    return { ok: true, open: true }
  }

  close(): void {
    // Clearing `#window` and telling the state are left to the 'closed' handler in `#open`, so
    // that they happen however the window goes.
    this.#window?.destroy()
  }

  rememberVoice(): void {
    const recording = this.#sources.at(-1)?.page
    if (!recording) return
    bringForward(recording.window)
    safeSend(recording, liveCaptions.onRememberVoice)
  }

  /** Changed in the captions window or in Settings. The page that did so shows them already. */
  setSettings(settings: CaptionSettings, changedBy: ShellPage): void {
    this.#read().settings = settings
    this.#window?.setOpacity(settings.opacity)
    for (const { page } of getShell().windows.all()) {
      if (page.hasBridge && page !== changedBy) safeSend(page, liveCaptions.onSettings, settings)
    }
    this.#saveSoon()
  }

  /** In the pixels of its page, which may be zoomed. */
  resize({ width, height, fromEdge = false }: Size & { fromEdge?: boolean }): void {
    if (!this.#window) return
    const bounds = this.#window.getBounds()
    // Page pixels times zoom give window pixels: 480 by 240 at a zoom of 1.25 asks for 600 by 300.
    const zoom = this.#window.page.getZoomFactor()
    const { workArea } = getShell().displays.matching(bounds)
    const wanted = { ...bounds, width: width * zoom, height: height * zoom }
    if (fromEdge) {
      // The size is limited as if the window stood in the top left corner of the work area, so its
      // present position takes nothing away; `resizeAnchored` then finds the place. The other
      // branch keeps x and y: at x 1500 on a work area 1920 wide, a wanted width of 900 becomes
      // 420.
      const size = clampCaptionSize({ ...wanted, x: workArea.x, y: workArea.y }, workArea)
      this.#window.setBounds(resizeAnchored(bounds, size, workArea))
    } else {
      this.#window.setBounds({ ...bounds, ...clampCaptionSize(wanted, workArea) })
    }
  }

  #add(source: Source): void {
    const { page } = source
    this.#sources.push(source)
    if (!this.#watched.has(page)) {
      const stopWatching = watchDocument(page, () => {
        // Forgotten here, so that a document loaded later in the same page is watched anew when it
        // publishes.
        this.#watched.delete(page)
        this.#remove((each) => each.page === page)
      })
      this.#watched.set(page, stopWatching)
    }
    if (this.#sources.length === 1) this.#tellState()
  }

  #remove(isGone: (source: Source) => boolean): void {
    const shown = this.#sources.at(-1)
    this.#sources = this.#sources.filter((source) => !isGone(source))
    const next = this.#sources.at(-1)
    // An older source has gone, or none did, and the window already shows the right frame.
    if (next === shown) return
    if (next) {
      safeSend(this.#window, liveCaptions.onFrame, next.frame)
    } else if (this.#window) {
      this.close()
    } else {
      this.#tellState()
    }
  }

  #open(asking: ShellWindow): ShellWindow {
    const { displays } = getShell()
    const { settings, bounds: stored } = this.#read()
    // The screen of the asking window counts only while that window is visible; otherwise the
    // primary one is taken.
    const near = asking.isVisible() ? displays.matching(asking.getBounds()) : displays.primary()
    const areas = displays.all().map(({ workArea }) => workArea)
    const window = createOverlayWindow({
      content: { file: 'pages/index.html', hash: '/live-captions' },
      bridge: true,
      bounds: placeCaptions(stored, areas, near.workArea, settings.fontPx),
    })
    window.setOpacity(settings.opacity)
    window.once('ready-to-show', () => window.show())
    window.on('pointer-over', (isOver) => safeSend(window, liveCaptions.onHover, isOver))
    for (const change of ['move', 'resize'] as const) window.on(change, () => this.#rememberPlace(window))
    window.page.once('crashed', () => this.#fail('live_captions_page_gone', {}))
    window.page.once('load-failed', (reason) => this.#fail('live_captions_load_failed', { message: reason }))
    window.once('closed', () => {
      // A late event from an earlier window must not clear the one that has replaced it.
      if (this.#window !== window) return
      this.#window = null
      this.#tellState()
    })
    return window
  }

  #fail(event: string, payload: object): void {
    recordCaptionsEvent(event, 'error', payload)
    this.close()
    broadcast(liveCaptions.onFailed, event)
  }

  #tellState(): void {
    broadcast(liveCaptions.onState, this.state)
  }

  /** Back where the person has put them, or onto a screen that is still there. That place is kept for its screen's return. */
  #keepOnScreen(): void {
    if (!this.#window) return
    const { displays } = getShell()
    const { bounds, settings } = this.#read()
    const areas = displays.all().map(({ workArea }) => workArea)
    const place = bounds ?? this.#window.getBounds()
    // The events of this move must not pass for the person's own, or `#rememberPlace` would
    // overwrite the place that is waiting for its screen.
    this.#isPlacing = true
    this.#window.setBounds(placeCaptions(place, areas, displays.primary().workArea, settings.fontPx))
    this.#isPlacing = false
  }

  #rememberPlace(window: ShellWindow): void {
    if (this.#isPlacing) return
    this.#read().bounds = window.getBounds()
    this.#saveSoon()
  }

  #read() {
    if (!this.#stored) {
      const stored = parseJson(getSetting('live_captions_window'))
      // `Object` turns null into an empty object, so a null from the parser leaves `bounds`
      // undefined instead of throwing.
      const { bounds } = Object(stored) as { bounds?: unknown }
      this.#stored = { settings: parseCaptionSettings(stored), bounds: storedBounds.parse(bounds ?? null) }
    }
    return this.#stored
  }

  #saveSoon(): void {
    // The first change starts the timer and later ones do not restart it, so a long drag is saved
    // about every 400 ms, with the values of that moment.
    this.#saveTimer ??= setTimeout(() => this.#saveNow(), SAVE_DELAY_MS)
  }

  #saveNow(): void {
    if (!this.#saveTimer || !this.#stored) return
    clearTimeout(this.#saveTimer)
    // Cleared before the write, so that after a failed one the next change can start a new timer.
    this.#saveTimer = undefined
    const { settings, bounds } = this.#stored
    try {
      const stored = { ...settings, size: legacySizeOf(settings.fontPx), bounds }
      changeSetting('live_captions_window', JSON.stringify(stored))
    } catch (error) {
      recordCaptionsEvent('live_captions_save_failed', 'warning', { message: errorMessage(error) })
    }
  }
}

/** For older versions, which know only a few sizes. */
function legacySizeOf(fontPx: number): string {
  const names = Object.entries(LEGACY_CAPTION_FONT_PX)
  // Takes the last entry that is not above the size, which relies on a table sorted from small to
  // large; below them all it is 's'.
  return names.findLast(([, px]) => px <= fontPx)?.[0] ?? 's'
}

/** Captions are for people who need them, so their failures leave a trace. */
function recordCaptionsEvent(eventType: string, severity: 'warning' | 'error', payload: object): void {
  log.warn(eventType, JSON.stringify(payload))
  // A failed insert must not reach the caller: `#fail` still has to close the window and tell the
  // pages.
  try {
    recordSystemEvent(getDatabase(), { eventType, source: 'live_captions', severity, payload, userId: null })
  } catch (error) {
    log.warn('system_events insert failed:', errorMessage(error))
  }
}
