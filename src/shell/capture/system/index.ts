import type { Platform } from '@shared/launch-values'
import type { SystemWindows } from '../sources'
import { MacDesktop } from './macos'
import { WindowsDesktop, type WindowsDesktopOptions } from './windows'

/** Null on Linux, where only an X server knows the windows of other programs. */
export function openSystemWindows(platform: Platform, options: WindowsDesktopOptions): SystemWindows | null {
  if (platform === 'win32') return new WindowsDesktop(options)
  return platform === 'darwin' ? new MacDesktop() : null
}
