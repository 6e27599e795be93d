import { isAbsolute } from 'node:path'
import { AppError } from '@shared/errors'
import { byLine, type RunOptions, runProgram } from './run'

/** `input` is what ffmpeg reads from `pipe:0`. */
export interface FfmpegOptions
  extends Pick<RunOptions, 'input' | 'timeoutMs' | 'stallMs' | 'graceMs' | 'signal' | 'onStart'> {
  /** How much of the output is written so far. */
  onProgress?(seconds: number): void
  /** Makes ffmpeg describe its inputs and report what filters such as `silencedetect` find. */
  onLogLine?(line: string): void
}

export class FfmpegError extends AppError {
  constructor(
    readonly exitCode: number | null,
    readonly stderrTail: string,
  ) {
    const isDiskFull = /No space left|Disk quota/.test(stderrTail)
    super(isDiskFull ? 'ENOSPC' : 'FFMPEG_FAILED', `ffmpeg ended with code ${exitCode}: ${stderrTail}`)
  }
}

const ERROR_TAIL_LENGTH = 2000

/** When the disk fills up during its last write, ffmpeg 5 says so and still ends with code 0. */
const UNFINISHED_OUTPUT = /^Error (?:writing trailer|closing file)/m

/** ffmpeg goes by a file's content, not its name. Playlists, which make it read other files, are not among these. */
const MEDIA_FORMATS =
  'aac,ac3,aiff,amr,ape,asf,au,avi,caf,dss,dts,dv,eac3,flac,flv,g722,gif,gsm,matroska,mov,mp3,mpc,mpc8,mpeg,mpegts,' +
  'mxf,ogg,rm,tta,voc,w64,wav,wtv,wv'

/** The options to put before an input of ffmpeg or ffprobe that came from a person. */
export const LOCAL_MEDIA_ONLY = ['-protocol_whitelist', 'file', '-format_whitelist', MEDIA_FORMATS]

/**
 * While the first picture is not encoded yet, the sound waits. The ffmpeg that Windows and macOS get would give up after 128
 * packets of it.
 */
const LET_SOUND_WAIT = ['-max_muxing_queue_size', '10000']

/**
 * Runs ffmpeg over local files: an input can be no address and no playlist. An input whose format is named with `-f`
 * may be of any format. The last argument is the output. Rejects with an `FfmpegError`, or as `runProgram` does.
 */
export async function runFfmpegAt(
  path: string,
  args: string[],
  { onProgress, onLogLine, ...options }: FfmpegOptions,
): Promise<void> {
  const logLevel = onLogLine ? 'info' : 'error'
  const common = ['-nostdin', '-hide_banner', '-nostats', '-loglevel', logLevel, '-progress', 'pipe:1']
  const { exitCode, stderr } = await runProgram(
    path,
    [...common, ...withLocalInputs(args.toSpliced(-1, 0, ...LET_SOUND_WAIT), options.input !== undefined)],
    {
      ...options,
      maxOutputLength: ERROR_TAIL_LENGTH,
      onErrorOutput: onLogLine && byLine(onLogLine),
      onOutput: byLine((line) => {
        const microseconds = line.match(/^out_time_us=(\d+)$/)?.[1]
        if (microseconds) onProgress?.(Number(microseconds) / 1e6)
      }),
    },
  )
  if (exitCode !== 0 || UNFINISHED_OUTPUT.test(stderr))
    throw new FfmpegError(exitCode, withoutFileNames(stderr, args).trim())
}

/** They are the person's, who may send the log to us, and some read like a reason: "End of file.mp3". */
function withoutFileNames(output: string, args: string[]): string {
  return args.filter((arg) => isAbsolute(arg)).reduce((text, path) => text.replaceAll(path, '[file]'), output)
}

function withLocalInputs(args: string[], hasPipe: boolean): string[] {
  let hasNamedFormat = false
  return args.flatMap((arg, index) => {
    if (arg === '-f') hasNamedFormat = true
    if (arg !== '-i') return arg
    const source = args[index + 1] ?? ''
    const isPipe = hasPipe && source === 'pipe:0'
    if (!isPipe && !isAbsolute(source)) throw new AppError('BAD_INPUT', 'An input of ffmpeg must be a local file')
    const formats = hasNamedFormat ? [] : ['-format_whitelist', MEDIA_FORMATS]
    hasNamedFormat = false
    return ['-protocol_whitelist', isPipe ? 'pipe' : 'file', ...formats, arg]
  })
}
