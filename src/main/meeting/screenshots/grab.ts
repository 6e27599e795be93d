/*
 * Grabs one PNG of a window or of a rectangle of the desktop, by the means each system offers. On
 * Windows a window goes through the shell's thumbnails; everything else is done by a program that
 * writes into a temporary folder: screencapture on macOS, ffmpeg elsewhere. Whichever way is
 * taken, a failure throws, and choosing another target is left to the caller.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { ScreenPicture } from '@bridge/namespaces/meeting'
import { withTemporaryFolder } from '@main/files/temporary'
import { resolveFfmpegPath } from '@main/programs/ffmpeg-path'
import { encodePng, pngPicture } from '@main/recording/capture/png'
import { buildGdigrabInputArgs } from '@main/recording/native/arguments'
import { getShell } from '@main/shell'
import { runProgram } from '@node/processes/run'
import type { Rectangle } from '@shared/geometry'
import { SECOND } from '@shared/time/durations'

const GRAB_LIMIT_MS = 15 * SECOND
const UNLIMITED = 100_000

/** A window by the system's number, or a part of the desktop in the units in which windows are placed. */
type GrabTarget = { windowNumber: number } | { bounds: Rectangle; isScaledDown: boolean }

/** Takes one picture without a question to the person. Throws when the system gives none. */
export function grabPicture(target: GrabTarget): Promise<ScreenPicture> {
  const isWindows = getShell().app.platform === 'win32'
  return isWindows && 'windowNumber' in target ? grabWindow(target.windowNumber) : grabByProgram(target)
}

/** On Windows ffmpeg gets no picture of a window that the graphics card draws, as browsers and meeting programs have. */
async function grabWindow(windowNumber: number): Promise<ScreenPicture> {
  // The shell wants a whole source where only the number is known, so the id is rebuilt, 7
  // becoming `window:7:0`, and the rest stays blank.
  const source = { id: `window:${windowNumber}:0`, name: '', displayId: null }
  const [picture] = await getShell().capture.takeThumbnails([source], { width: UNLIMITED, height: UNLIMITED })
  // One source was asked for, so an empty list means that it could not be shot.
  if (!picture) throw new Error(`Windows gave no picture of the window ${windowNumber}`)
  return pngPicture(await encodePng(picture))
}

function grabByProgram(target: GrabTarget): Promise<ScreenPicture> {
  return withTemporaryFolder(async (folder) => {
    const file = join(folder, 'picture.png')
    const [command, args] = grabCommand(target, file)
    const { exitCode, stderr } = await runProgram(command, args, { timeoutMs: GRAB_LIMIT_MS })
    if (exitCode !== 0) throw new Error(`${command} took no picture: ${stderr.trim()}`)
    // Read before the callback ends, while the temporary folder is still in use.
    return pngPicture(await readFile(file))
  })
}

function grabCommand(target: GrabTarget, file: string): [command: string, args: string[]] {
  const { platform } = getShell().app
  if (platform === 'darwin') {
    // `-x` keeps the shutter silent and `-o` leaves out the window's shadow, which would widen the
    // picture.
    if ('windowNumber' in target) return ['screencapture', ['-x', '-o', `-l${target.windowNumber}`, file]]
    const { x, y, width, height } = target.bounds
    return ['screencapture', ['-x', `-R${x},${y},${width},${height}`, file]]
  }
  // A window on Windows never gets here, as grabPicture sends it to grabWindow; so x11Input serves
  // only the remaining systems.
  const input =
    platform === 'win32' && 'bounds' in target
      ? buildGdigrabInputArgs(getShell().displays.toPixels(target.bounds), 30, false)
      : x11Input(target)
  // The grab is in pixels while bounds are in placement units. A display of 800x300 units with
  // 1600x600 pixels comes out as 800x300 when scaled down, else as 1600x600.
  const size = 'bounds' in target && target.isScaledDown ? ['-s', `${target.bounds.width}x${target.bounds.height}`] : []
  // One frame is enough, and `-update 1` makes ffmpeg write to exactly this name where it would
  // expect a numbered pattern.
  const output = ['-frames:v', '1', '-pix_fmt', 'rgb24', ...size, '-update', '1', file]
  return [resolveFfmpegPath(), ['-nostdin', '-loglevel', 'error', ...input, ...output]]
}

function x11Input(target: GrabTarget): string[] {
  const screen = process.env.DISPLAY
  // An empty DISPLAY is refused as well as a missing one.
  if (!screen) throw new Error('There is no X11 display')
  const format = ['-f', 'x11grab', '-draw_mouse', '0']
  if ('windowNumber' in target) return [...format, '-window_id', `${target.windowNumber}`, '-i', screen]
  const { x, y, width, height } = getShell().displays.toPixels(target.bounds)
  // The corner is part of the input's name: a display of 700x600 that begins at x 900 is read from
  // `:1+900,0` on screen `:1`.
  return [...format, '-video_size', `${width}x${height}`, '-i', `${screen}+${x},${y}`]
}
