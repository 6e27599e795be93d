/** Takes the sound out of a video, so that it can be uploaded before the much larger picture. */
import { existsSync } from 'node:fs'
import { stat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import type { ExtractErrorCode, ExtractedAudio } from '@bridge/namespaces/audio'
import { readFileRange } from '@main/files/ranges'
import { createTemporaryFolder, isTemporaryFolder, removeTemporaryFolder } from '@main/files/temporary'
import { runFfmpeg } from '@main/programs/ffmpeg'
import { resolveFfprobePath } from '@main/programs/ffmpeg-path'
import { createLogger } from '@node/log'
import { LOCAL_MEDIA_ONLY } from '@node/processes/ffmpeg'
import { runProgram } from '@node/processes/run'
import { AppError, errorMessage } from '@shared/errors'
import { MINUTE, SECOND } from '@shared/time/durations'

/**
 * Names both the folder and the file in it. `isOwnedExtractPath` recognises an extract by these
 * names, so they must change together.
 */
const PREFIX = 'quorvel-extract-'
const OUTPUT_NAME = `${PREFIX}audio.m4a`
const AS_M4A = ['-vn', '-sn', '-dn', '-c:a', 'aac', '-b:a', '128k']
/** About eight hours. The reply is copied once more into the page. */
const MAX_READ_BYTES = 500 * 1024 * 1024

const log = createLogger('AudioExtractor')

export class ExtractError extends AppError {
  constructor(
    override readonly code: ExtractErrorCode,
    message: string,
  ) {
    super(code, message)
  }
}

export class AudioExtractor {
  private readonly jobAborters = new Map<string, AbortController>()
  /**
   * The end of the queue. It holds a promise that never rejects, so the next job can simply be
   * chained to it.
   */
  private lastJob: Promise<unknown> = Promise.resolve()

  /** One at a time, in the order of the requests. Rejects only with an `ExtractError`, and then leaves no file. */
  async extractAudio(inputPath: string, jobId: string, onProgress: (percent: number) => void): Promise<ExtractedAudio> {
    const controller = new AbortController()
    // Entered before the job's turn comes, so that a waiting job can be cancelled too. Ids must
    // differ among pending jobs, as a second entry replaces the first.
    this.jobAborters.set(jobId, controller)
    const job = this.lastJob.then(() => extract(inputPath, controller.signal, onProgress))
    // Swallows the failure for the queue only, or one failed job would fail all that follow. The
    // caller still gets it from `job`.
    this.lastJob = job.catch(() => {})
    try {
      return await job
    } catch (error) {
      // Asked first, because a stopped program also ends in an error, and only the signal tells a
      // cancelled job from a broken one.
      if (controller.signal.aborted) throw new ExtractError('cancelled', 'extraction cancelled')
      throw error instanceof ExtractError ? error : new ExtractError('extraction_failed', errorMessage(error))
    } finally {
      this.jobAborters.delete(jobId)
    }
  }

  cancelExtract(jobId: string): void {
    // An id that is unknown or already finished is ignored.
    this.jobAborters.get(jobId)?.abort()
  }
}

/**
 * Reads from `start` up to but not including `end`, or to the end of the file without one: 4 and 8
 * give four bytes.
 */
export async function readExtractedAudio(path: string, start = 0, end?: number): Promise<Uint8Array> {
  const refused = (reason: string) => new AppError('BAD_INPUT', `audio:read-extracted: ${reason}`)
  if (!isOwnedExtractPath(path)) throw refused(`refused unowned path ${path}`)
  if (!existsSync(path)) throw refused(`file not found ${path}`)
  const to = end ?? (await stat(path)).size
  const length = to - start
  // The limit is on the range asked for, not on the file, so a larger file can be read in pieces.
  if (length > MAX_READ_BYTES) {
    throw refused(`file too large (${length} bytes > ${MAX_READ_BYTES}); refusing to load into main-process memory`)
  }
  return readFileRange(path, start, to)
}

/** Never rejects. What a page forgets to clean up goes with the other temporary folders at the next start. */
export async function cleanupExtract(path: string): Promise<void> {
  if (isOwnedExtractPath(path)) await removeTemporaryFolder(dirname(path))
  else log.warn('cleanupExtract refused unowned path:', path)
}

function isOwnedExtractPath(path: string): boolean {
  // Both the file name and the folder must match, because `cleanupExtract` removes the whole
  // folder around the path.
  return basename(path) === OUTPUT_NAME && isTemporaryFolder(dirname(path), PREFIX)
}

async function extract(inputPath: string, signal: AbortSignal, onProgress: (percent: number) => void) {
  if (!existsSync(inputPath)) throw new ExtractError('extraction_failed', `input file not found: ${inputPath}`)
  // Probed before the folder is made, so a file without sound leaves nothing to remove.
  const { hasAudio, durationSec } = await probeForAudioStream(inputPath, signal)
  if (!hasAudio) throw new ExtractError('no_audio_stream', `input has no audio stream: ${inputPath}`)

  const folder = await createTemporaryFolder(PREFIX)
  const outputPath = join(folder, OUTPUT_NAME)
  try {
    await runFfmpeg(['-i', inputPath, ...AS_M4A, outputPath], {
      timeoutMs: null,
      stallMs: 2 * MINUTE,
      signal,
      // 30 of 120 seconds report 25. The cap holds when the output runs past the probed duration,
      // and an unknown duration of 0 reports nothing.
      onProgress: (seconds) => durationSec > 0 && onProgress(Math.min(100, Math.round((100 * seconds) / durationSec))),
    })
    const { size } = await stat(outputPath)
    // Thrown inside the `try`, so the folder with the empty file is removed as well.
    if (size === 0) throw new ExtractError('extraction_failed', `extract produced zero bytes at ${outputPath}`)
    return { outputPath, sizeBytes: size, durationSec }
  } catch (error) {
    // Awaited before the error goes on, so the folder is dealt with by the time the caller hears
    // of it and the next job starts.
    await removeTemporaryFolder(folder)
    throw error
  }
}

async function probeForAudioStream(path: string, signal: AbortSignal) {
  // Prints bare lines such as `codec_type=audio` and `duration=2.000000`, which are searched for
  // below.
  const query = ['-v', 'error', '-show_entries', 'stream=codec_type:format=duration', '-of', 'default=nw=1']
  const args = [...query, ...LOCAL_MEDIA_ONLY, path]
  const { exitCode, stdout, stderr } = await runProgram(resolveFfprobePath(), args, { timeoutMs: 30 * SECOND, signal })
  if (exitCode !== 0) throw new ExtractError('extraction_failed', `ffprobe failed: ${stderr.trim()}`)
  // A duration that is missing or no number becomes 0. That costs the progress reports, not the
  // extraction.
  return {
    hasAudio: stdout.includes('codec_type=audio'),
    durationSec: Number(/^duration=(\S+)/m.exec(stdout)?.[1]) || 0,
  }
}
