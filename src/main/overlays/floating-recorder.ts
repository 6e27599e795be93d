import { flowOverlays } from '@bridge/namespaces/flow-overlays'
import { combineStops, type Stop } from '@main/lifecycle'
import { getShell } from '@main/shell'
import { watchDocument } from '@main/window/document-loss'
import { showMainWindowAt } from '@main/window/main-window'
import { bringForward, isOverlayWindow } from '@main/window/overlays'
import { safeSend } from '@main/window/push'
import type { Rectangle, Size } from '@shared/geometry'
import {
  FLOATING_RECORDER_COMPACT_SIZE,
  FLOATING_RECORDER_HEIGHT,
  FLOATING_RECORDER_WIDTH,
  type FloatingRecorderCommand,
  type FloatingRecorderMode,
  type FloatingRecorderSnapshot,
} from '@shared/recordings/floating-recorder'
import type { ShellPage, ShellWindow } from '@shell/api'
import { isFlowOverlaysEnabled, onOverlayConfigChanged } from './config'
import { createOverlayWindow } from './overlay-window'
import { moveInto, resizeAnchored, snapToEdges, topRightOf } from './placement'

/** After the mouse has left the card. It may only have slipped off. */
const COLLAPSE_DELAY_MS = 500
/** After the last step of a drag. */
const SETTLE_DELAY_MS = 150

interface Published {
  snapshot: FloatingRecorderSnapshot
  page: ShellPage
  stopWatching: Stop
}

/** A card that shows the running recording while the window that records is minimised or hidden. */
export class FloatingRecorder {
  #published: Published | null = null
  #window: ShellWindow | null = null
  #isReady = false
  #mode: FloatingRecorderMode = 'compact'
  #floatingHeight = FLOATING_RECORDER_HEIGHT.first
  /** Of the small card, where the person has left it. */
  #place: Rectangle | null = null
  #dismissedFor: string | null = null
  #collapseTimer: NodeJS.Timeout | undefined
  #settleTimer: NodeJS.Timeout | undefined
  #isPlacing = false

  start(): Stop {
    return combineStops(
      onOverlayConfigChanged(() => this.#update()),
      getShell().displays.on('changed', () => this.#keepOnScreen()),
      () => this.#forget(),
    )
  }

  get snapshot(): FloatingRecorderSnapshot | null {
    return this.#published?.snapshot ?? null
  }

  /** Null ends what that page has published. */
  publish(page: ShellPage, snapshot: FloatingRecorderSnapshot | null): void {
    if (isOverlayWindow(page.window)) return
    if (!snapshot) {
      if (this.#published?.page === page) this.#forget()
      return
    }
    if (this.#published?.page === page) this.#published.snapshot = snapshot
    else this.#follow(page, snapshot)
    this.#update()
    if (this.#window?.isVisible()) safeSend(this.#window, flowOverlays.onSnapshot, snapshot)
  }

  /** Returns whether a page took it. */
  dispatchRecorderCommand(command: FloatingRecorderCommand): boolean {
    if (!this.#published) {
      if (command === 'open') showMainWindowAt()
      return false
    }
    const { page } = this.#published
    if (command !== 'mark') bringForward(page.window)
    return safeSend(page, flowOverlays.onRecorderCommand, command)
  }

  /** As its page measures the large card. */
  setFloatingHeight(page: ShellPage, height: number): void {
    const { smallest, largest } = FLOATING_RECORDER_HEIGHT
    const clamped = Math.min(largest, Math.max(smallest, Math.round(height)))
    if (page !== this.#window?.page || clamped === this.#floatingHeight) return
    this.#floatingHeight = clamped
    if (this.#mode === 'expanded') this.#resize()
  }

  /** Until the window that records has been back. */
  dismiss(page: ShellPage): void {
    if (page !== this.#window?.page) return
    this.#dismissedFor = this.#published?.snapshot.meetingSessionId ?? null
    this.#update()
  }

  #follow(page: ShellPage, snapshot: FloatingRecorderSnapshot): void {
    this.#published?.stopWatching()
    const { window } = page
    const update = () => this.#update()
    const comeBack = () => {
      this.#dismissedFor = null
      this.#update()
    }
    const stopWatching = combineStops(
      watchDocument(page, () => this.#forget()),
      window.on('minimize', update),
      window.on('hide', update),
      window.on('restore', comeBack),
      window.on('show', comeBack),
    )
    this.#published = { page, snapshot, stopWatching }
  }

  #forget(): void {
    this.#published?.stopWatching()
    this.#published = null
    this.#update()
  }

  #update(): void {
    if (!this.#published || !isFlowOverlaysEnabled() || !getShell().supports('overlays')) {
      this.#window?.destroy()
    } else if (this.#isWanted(this.#published)) {
      this.#window ??= this.#open(this.#published.page.window)
      if (!this.#isReady || this.#window.isVisible()) return
      safeSend(this.#window, flowOverlays.onSnapshot, this.#published.snapshot)
      this.#window.show()
    } else if (this.#window?.isVisible()) {
      this.#window.hide()
      this.#setMode('compact')
    }
  }

  #isWanted({ page: { window }, snapshot }: Published): boolean {
    const isOutOfSight = window.isMinimized() || !window.isVisible()
    return isOutOfSight && this.#dismissedFor !== snapshot.meetingSessionId
  }

  #open(owner: ShellWindow): ShellWindow {
    const { displays } = getShell()
    const size = FLOATING_RECORDER_COMPACT_SIZE
    const bounds = this.#place
      ? moveInto(this.#place, displays.matching(this.#place).workArea)
      : topRightOf(size, displays.matching(owner.getBounds()).workArea)
    const content = { file: 'pages/index.html', hash: '/floating-recorder' }
    const window = createOverlayWindow({ content, bridge: true, bounds })
    window.once('ready-to-show', () => {
      this.#isReady = true
      this.#update()
    })
    window.on('pointer-over', (isOver) => {
      clearTimeout(this.#collapseTimer)
      if (isOver) this.#setMode('expanded')
      else this.#collapseTimer = setTimeout(() => this.#setMode('compact'), COLLAPSE_DELAY_MS)
    })
    window.on('move', () => {
      if (this.#isPlacing) return
      clearTimeout(this.#settleTimer)
      this.#settleTimer = setTimeout(() => this.#settle(), SETTLE_DELAY_MS)
    })
    window.once('closed', () => {
      clearTimeout(this.#collapseTimer)
      clearTimeout(this.#settleTimer)
      this.#window = null
      this.#isReady = false
      this.#mode = 'compact'
    })
    return window
  }

  #setMode(mode: FloatingRecorderMode): void {
    if (!this.#window || mode === this.#mode) return
    clearTimeout(this.#collapseTimer)
    this.#mode = mode
    this.#resize()
    safeSend(this.#window, flowOverlays.onRecorderMode, mode)
  }

  get #size(): Size {
    if (this.#mode === 'compact') return FLOATING_RECORDER_COMPACT_SIZE
    return { width: FLOATING_RECORDER_WIDTH, height: this.#floatingHeight }
  }

  #resize(): void {
    this.#moveTo((bounds, area) => resizeAnchored(bounds, this.#size, area))
  }

  /** The person has let go of the card. */
  #settle(): void {
    this.#moveTo((bounds, area) => {
      const settled = moveInto(snapToEdges(bounds, area), area)
      this.#place = resizeAnchored(settled, FLOATING_RECORDER_COMPACT_SIZE, area)
      return settled
    })
  }

  #keepOnScreen(): void {
    this.#moveTo(moveInto)
  }

  #moveTo(place: (bounds: Rectangle, area: Rectangle) => Rectangle): void {
    if (!this.#window) return
    const bounds = this.#window.getBounds()
    this.#isPlacing = true
    this.#window.setBounds(place(bounds, getShell().displays.matching(bounds).workArea))
    this.#isPlacing = false
  }
}
