/*
 * Chooses the engine by platform name without starting any program, since the Windows engine calls
 * its spawn callback only when an image needs a new helper.
 */
import { spawn } from 'node:child_process'
import type { OcrEngine } from './engine'
import { MacOcrEngine } from './macos'
import { WindowsOcrEngine } from './windows'
import { windowsHelperArgs } from './windows-program'

/** Null where the system has no text recognition. */
export function createOcrEngine(platform: NodeJS.Platform): OcrEngine | null {
  if (platform === 'darwin') return new MacOcrEngine()
  if (platform !== 'win32') return null
  return new WindowsOcrEngine(() => spawn('powershell.exe', windowsHelperArgs(), { windowsHide: true }))
}
