/** Files that ffmpeg makes where the person wants them. The chosen name never holds half a file. */

import { rm } from 'node:fs/promises'
import { flushFile } from '@main/files/whole-file'
import { runFfmpeg } from '@main/programs/ffmpeg'
import { renameWithRetry } from '@node/rename-with-retry'
import { AppError } from '@shared/errors'
import { MINUTE, type Milliseconds, type Seconds } from '@shared/time/durations'

const STALL_MS = 2 * MINUTE

/** The code of the error when nothing of the input reached the output. */
export const EMPTY_OUTPUT = 'EMPTY_OUTPUT'

interface FfmpegToFile {
  buildArgs(partPath: string): string[]
  outputPath: string
  /** What the percent is measured by; null when it is not known. */
  durationSec: Seconds | null
  /** How long it may write nothing. */
  stallMs?: Milliseconds
  signal?: AbortSignal
  onStart?(pid: number): void
  onProgress?(percent: number): void
  emptyMessage: string
}

const beingWritten = new Set<string>()

/** `write` gets the path to write to first. Two files of one name at once would mix there, so the second is refused. */
export async function withPartFile(outputPath: string, write: (partPath: string) => Promise<void>): Promise<void> {
  const partPath = `${outputPath}.part`
  if (beingWritten.has(partPath)) throw new AppError('BUSY', 'A file of this name is being written already.')
  beingWritten.add(partPath)
  try {
    await write(partPath)
  } finally {
    beingWritten.delete(partPath)
  }
}

export function runFfmpegToFile(job: FfmpegToFile): Promise<void> {
  return withPartFile(job.outputPath, (partPath) => runFfmpegVia(partPath, job))
}

async function runFfmpegVia(partPath: string, job: FfmpegToFile): Promise<void> {
  const { outputPath, durationSec, signal } = job
  let writtenSec = 0
  try {
    // After a crash the ffmpeg of the last run may still write there. It keeps the old file, and this one gets a new one.
    await rm(partPath, { force: true })
    await runFfmpeg(job.buildArgs(partPath), {
      timeoutMs: null,
      stallMs: job.stallMs ?? STALL_MS,
      // What it has written so far is deleted.
      graceMs: 0,
      signal,
      onStart: job.onStart,
      onProgress(seconds) {
        writtenSec = seconds
        if (durationSec) job.onProgress?.(Math.min(100, Math.round((100 * seconds) / durationSec)))
      },
    })
    // Without a single packet, ffmpeg still writes a header.
    if (writtenSec === 0) throw new AppError(EMPTY_OUTPUT, job.emptyMessage)
    await flushFile(partPath)
    signal?.throwIfAborted()
    await renameWithRetry(partPath, outputPath)
  } catch (error) {
    await rm(partPath, { force: true }).catch(() => {})
    throw error
  }
}
