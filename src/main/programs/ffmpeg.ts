import { isAbsolute } from 'node:path'
import { AppError } from '@shared/errors'
import { resolveFfmpegPath } from './ffmpeg-path'
import { type RunOptions, runProgram } from './run'

export interface FfmpegOptions extends Pick<RunOptions, 'timeoutMs' | 'signal'> {
  /** How much of the output is written so far. */
  onProgress?(seconds: number): void
}

const ERROR_TAIL_LENGTH = 2000

/**
 * Runs ffmpeg over local files: an input can be no address, nor a playlist that leads to one.
 * Rejects with `FFMPEG_FAILED` and the end of what ffmpeg said.
 */
export async function runFfmpeg(args: string[], { onProgress, ...options }: FfmpegOptions): Promise<void> {
  const common = ['-nostdin', '-hide_banner', '-nostats', '-loglevel', 'error', '-progress', 'pipe:1']
  const { exitCode, stderr } = await runProgram(resolveFfmpegPath(), [...common, ...withLocalInputs(args)], {
    ...options,
    maxOutputLength: ERROR_TAIL_LENGTH,
    onOutput(text) {
      for (const [, microseconds] of text.matchAll(/^out_time_us=(\d+)\r?\n/gm))
        onProgress?.(Number(microseconds) / 1e6)
    },
  })
  if (exitCode !== 0) throw new AppError('FFMPEG_FAILED', `ffmpeg ended with code ${exitCode}: ${stderr.trim()}`)
}

function withLocalInputs(args: string[]): string[] {
  return args.flatMap((arg, index) => {
    if (arg !== '-i') return arg
    if (!isAbsolute(args[index + 1] ?? '')) throw new AppError('BAD_INPUT', 'An input of ffmpeg must be a local file')
    return ['-protocol_whitelist', 'file', arg]
  })
}
