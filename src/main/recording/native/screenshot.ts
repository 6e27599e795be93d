/*
 * Takes one still of the screen with ffmpeg and returns it as a PNG picture. The platform decides
 * the input: macOS first has to find the index of its screen device, Windows needs the region
 * being recorded, and other systems get an answer with `ok: false`. Both inputs then share one
 * step that runs ffmpeg into a temporary folder and reads the file back. A failed run or an
 * unusable file rejects instead, so callers have to handle both forms.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { addBreadcrumb } from '@main/diagnostics/breadcrumbs'
import { withTemporaryFolder } from '@main/files/temporary'
import { resolveFfmpegPath } from '@main/programs/ffmpeg-path'
import { runProgram } from '@node/processes/run'
import { AppError, errorCode } from '@shared/errors'
import type { Rectangle } from '@shared/geometry'
import type { NativeScreenshot } from '@shared/recordings/screen-session'
import { SECOND } from '@shared/time/durations'
import { pngPicture } from '../capture/png'
import { buildAvfoundationInputArgs, buildGdigrabInputArgs } from './arguments'
import { lastLines } from './output'
import { detectAvfoundationScreenIndex } from './probes'

/**
 * The timeout message in `grab` spells out 8s, so the two change together.
 */
const GRAB_TIMEOUT_MS = 8 * SECOND

/** One picture of what is recorded. Rejects with a message for the log. */
export async function grabNativeScreenshot(
  platform: NodeJS.Platform,
  region: Rectangle | null,
  run = runProgram,
): Promise<NativeScreenshot> {
  if (platform === 'darwin') return grab(buildAvfoundationInputArgs(await detectAvfoundationScreenIndex(run)), run)
  if (platform !== 'win32') return { ok: false, error: 'native screenshots are Windows/macOS-only' }
  // Any other part of the screen would be a wrong picture that looks right.
  if (!region) {
    const message = 'native screenshot without a recording region'
    addBreadcrumb({ category: 'recording', level: 'warning', message })
    return { ok: false, error: 'recording region unknown' }
  }
  return grab(buildGdigrabInputArgs(region, 1), run)
}

function grab(input: string[], run: typeof runProgram): Promise<NativeScreenshot> {
  return withTemporaryFolder(async (folder) => {
    const path = join(folder, 'screen.png')
    const args = ['-hide_banner', '-y', ...input, '-vframes', '1', path]
    const options = { timeoutMs: GRAB_TIMEOUT_MS, graceMs: 0 }
    // Only a timeout gets a message of its own; other errors pass through unchanged.
    const { exitCode, signal, stderr } = await run(resolveFfmpegPath(), args, options).catch((error: unknown) => {
      const isLate = errorCode(error) === 'TIMEOUT'
      throw isLate ? new AppError('TIMEOUT', 'native screenshot grab timed out after 8s') : error
    })
    if (exitCode !== 0) {
      // Blank stderr leaves this an empty string, so the message then ends after the signal.
      const tail = stderr.trim() && `: ${lastLines(stderr)}`
      throw new AppError('GRAB_FAILED', `ffmpeg screenshot grab exited ${exitCode} (signal ${signal ?? null})${tail}`)
    }
    // A missing or unreadable file becomes an empty buffer, so it ends in the same error as a file
    // of zero bytes, even though ffmpeg exited with 0.
    const png = await readFile(path).catch(() => Buffer.alloc(0))
    if (png.length === 0) throw new AppError('GRAB_FAILED', 'native screenshot grab produced empty/no PNG')
    return { ok: true, ...pngPicture(png) }
  })
}
