import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { getShell } from '@main/shell'

export function resolveFfmpegPath(): string {
  return resolveBinaryPath('ffmpeg')
}

export function resolveFfprobePath(): string {
  return resolveBinaryPath('ffprobe')
}

/** A copy packed into `resources/bin` wins; otherwise the bare command, which the system looks up. */
function resolveBinaryPath(command: string): string {
  const { app } = getShell()
  const packed = join(app.getFolder('resources'), 'bin', app.platform === 'win32' ? `${command}.exe` : command)
  return existsSync(packed) ? packed : command
}
