import type { ShellWindow } from '@shell/api'

const overlays = new WeakSet<ShellWindow>()

/** For a window that floats over the person's work, and so is never the one to bring forward. */
export function markOverlayWindow(window: ShellWindow): void {
  overlays.add(window)
}

export function isOverlayWindow(window: ShellWindow | null): boolean {
  return window !== null && overlays.has(window)
}

export function pickWindowToBringForward(focused: ShellWindow | null, all: ShellWindow[]): ShellWindow | null {
  if (focused && !isOverlayWindow(focused)) return focused
  const candidates = all.filter((window) => !isOverlayWindow(window))
  return candidates.find((window) => !window.isDestroyed() && !window.isMinimized()) ?? candidates[0] ?? null
}

export function bringForward(window: ShellWindow): void {
  if (window.isMinimized()) window.restore()
  if (!window.isVisible()) window.show()
  window.focus()
}
