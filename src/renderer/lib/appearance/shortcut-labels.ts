import { launchValues } from '@renderer/lib/desktop'

export function isMacPlatform(): boolean {
  return launchValues.platform === 'darwin'
}

/** "⌘K" or "Ctrl K". Key names are the same in every language. */
export function shortcutLabel(key: string, isMac = isMacPlatform()): string {
  return isMac ? `⌘${key}` : `Ctrl ${key}`
}

/** The same key, for `aria-keyshortcuts`. */
export function ariaShortcut(key: string, isMac = isMacPlatform()): string {
  return isMac ? `Meta+${key}` : `Control+${key}`
}
