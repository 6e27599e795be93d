import { getShell } from '@main/shell'
import { markOverlayWindow } from '@main/window/overlays'
import type { ShellWindow, WindowOptions } from '@shell/api'

/** A small window over the person's work, which never takes the focus. It stays hidden until it is shown. */
export function createOverlayWindow(options: Pick<WindowOptions, 'content' | 'bridge' | 'bounds'>): ShellWindow {
  const window = getShell().windows.create({
    ...options,
    overlay: true,
    frameless: true,
    alwaysOnTop: true,
    skipTaskbar: true,
    resizable: false,
    hidden: true,
  })
  markOverlayWindow(window)
  return window
}
