/** Turns any audio or video into the one format that the engines read: WAV, 16 kHz, one channel, 16 bit. */
import { randomUUID } from 'node:crypto'
import { rm, stat } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { createTemporaryFolder, isTemporaryFolder, removeTemporaryFolder } from '@main/files/temporary'
import { runFfmpeg } from '@main/programs/ffmpeg'
import { createLogger } from '@node/log'
import { FfmpegError } from '@node/processes/ffmpeg'
import { SPEECH_WAV_ARGS } from '@node/speech/wav-file'
import { AppError, errorCode, errorMessage } from '@shared/errors'
import { HOUR, MINUTE, type Milliseconds, type Seconds } from '@shared/time/durations'
import { AUDIO_PROBLEMS, type AudioProblem, recogniseAudioProblem } from './problems'

const log = createLogger('transcode-to-wav')

export const SPEECH_LEVELLING_FILTER = 'dynaudnorm=f=250:g=15:m=100'
const TRANSCODE_CEILING_FLOOR_MS = 2 * MINUTE
const TRANSCODE_CEILING_MS_PER_MB = 2000
const TRANSCODE_CEILING_MAX_MS = 2 * HOUR

const STALL_TIMEOUT_MS = MINUTE
const FOLDER_LABEL = 'quorvel-diarize-transcode'

interface TranscodeOptions {
  stallTimeoutMs?: Milliseconds
  /** Without it the limit follows from the size of the input. */
  ceilingMs?: Milliseconds
  signal?: AbortSignal
  /** Raises quiet talkers to the level of the others. */
  levelSpeech?: boolean
  /** Converts only the beginning. */
  maxDurationSeconds?: Seconds
  onProgress?(seconds: Seconds): void
}

interface TranscodeDetail {
  reason: 'stalled' | 'ceiling' | 'aborted' | 'exit-code' | 'missing-output'
  killed: boolean
  exitCode?: number | null
  stderrTail?: string
}

/** The message is a sentence to show, except for the code `CANCELLED`. */
export class TranscodeError extends AppError {
  override name = 'TranscodeError'

  constructor(
    code: AudioProblem | 'CANCELLED',
    readonly detail: TranscodeDetail,
  ) {
    super(code, code === 'CANCELLED' ? 'cancelled' : AUDIO_PROBLEMS[code])
  }
}

/** Returns the path of a new temporary WAV, for `cleanupTranscodedWav` to delete. Rejects with a `TranscodeError`. */
export async function transcodeToWav16kMono(sourcePath: string, options: TranscodeOptions = {}): Promise<string> {
  const folder = await createTemporaryFolder(FOLDER_LABEL).catch((error: unknown) => {
    throw toTranscodeError(error)
  })
  try {
    return await transcodeToWav(sourcePath, folder, options)
  } catch (error) {
    await removeTemporaryFolder(folder)
    throw error
  }
}

/** Deletes what `transcodeToWav16kMono` made, and nothing else. Never throws. */
export async function cleanupTranscodedWav(path: string | null | undefined): Promise<void> {
  if (!path) return
  const folder = dirname(resolve(path))
  if (!isTemporaryFolder(folder, FOLDER_LABEL)) {
    return log.warn(`refusing to cleanup path outside canonical temp dir: ${path}`)
  }
  await rm(folder, { recursive: true, force: true, maxRetries: 5 }).catch((error: unknown) => {
    log.warn(`failed to delete temp WAV (${path}): ${errorMessage(error)}`)
  })
}

/** Like `transcodeToWav16kMono`, into a temporary folder that the caller deletes. */
export async function transcodeToWav(sourcePath: string, folder: string, options: TranscodeOptions = {}) {
  const { signal, onProgress, stallTimeoutMs: stallMs = STALL_TIMEOUT_MS } = options
  const wavPath = join(folder, `${randomUUID()}.wav`)
  const sourceSize = await sizeOf(sourcePath)
  const timeoutMs = options.ceilingMs ?? resolveTranscodeCeilingMs(sourceSize ?? 0)
  // Handing tiny frames of sound between threads costs more than decoding them.
  const args = ['-y', '-threads', '1', '-i', resolve(sourcePath), ...outputArgs(options), wavPath]
  try {
    // Killed at once: a wedged ffmpeg ignores a polite stop, and the file is not wanted.
    await runFfmpeg(args, { timeoutMs, stallMs, signal, onProgress, graceMs: 0 })
  } catch (error) {
    if (errorCode(error) !== 'CANCELLED') log.warn(errorMessage(error))
    throw toTranscodeError(error, sourceSize)
  }
  if (!(await sizeOf(wavPath)))
    throw new TranscodeError('CONVERSION_FAILED', { reason: 'missing-output', killed: false })
  return wavPath
}

export function resolveTranscodeCeilingMs(sizeBytes: number): Milliseconds {
  const megabytes = Number.isFinite(sizeBytes) ? sizeBytes / 2 ** 20 : 0
  const ceiling = Math.round(megabytes * TRANSCODE_CEILING_MS_PER_MB)
  return Math.min(TRANSCODE_CEILING_MAX_MS, Math.max(TRANSCODE_CEILING_FLOOR_MS, ceiling))
}

function outputArgs({ levelSpeech, maxDurationSeconds }: TranscodeOptions): string[] {
  return [
    ...(levelSpeech ? ['-af', SPEECH_LEVELLING_FILTER] : []),
    ...(maxDurationSeconds ? ['-t', String(maxDurationSeconds)] : []),
    ...SPEECH_WAV_ARGS,
  ]
}

function toTranscodeError(error: unknown, sourceSize?: number): TranscodeError {
  const code = errorCode(error)
  if (code === 'CANCELLED') return new TranscodeError(code, { reason: 'aborted', killed: true })
  if (code === 'STALLED') return new TranscodeError('CONVERSION_STUCK', { reason: 'stalled', killed: true })
  if (code === 'TIMEOUT') return new TranscodeError('CONVERSION_STUCK', { reason: 'ceiling', killed: true })

  const { exitCode = null, stderrTail = errorMessage(error) } = error instanceof FfmpegError ? error : {}
  const detail = { reason: 'exit-code', killed: false, exitCode, stderrTail } as const
  if (stderrTail.startsWith('spawn ')) return new TranscodeError('FFMPEG_MISSING', detail)
  if (sourceSize === 0) return new TranscodeError('EMPTY_FILE', detail)
  return new TranscodeError(recogniseAudioProblem(stderrTail) ?? 'CONVERSION_FAILED', detail)
}

async function sizeOf(path: string): Promise<number | undefined> {
  return (await stat(path).catch(() => undefined))?.size
}
