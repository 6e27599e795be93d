import { getShell } from '@main/shell'
import { SECOND } from '@shared/time/durations'
import type { ShellWindow } from '@shell/api'

const LOAD_TIMEOUT_MS = 3 * SECOND

let splash: ShellWindow | null = null

/** Resolves when the splash is on screen, or is given up on. */
export async function createSplashWindow(): Promise<void> {
  if (isSplashOpen()) return
  const { windows, app } = getShell()
  const window = windows.create({
    content: { file: 'resources/splash.html', query: { version: app.version } },
    bounds: { width: 400, height: 300 },
    frameless: true,
    alwaysOnTop: true,
    resizable: false,
    skipTaskbar: true,
  })
  splash = window
  await new Promise<void>((resolve) => {
    window.once('ready-to-show', resolve)
    setTimeout(resolve, LOAD_TIMEOUT_MS).unref()
  })
}

/** Reaches the splash even from the middle of work that blocks the event loop. */
export function showSplashStatus(text: string): void {
  splash?.page.evaluate(`document.querySelector('.status').textContent = ${JSON.stringify(text)}`).catch(() => {})
}

export function isSplashOpen(): boolean {
  return splash?.isDestroyed() === false
}

export function closeSplash(): void {
  splash?.destroy()
  splash = null
}
