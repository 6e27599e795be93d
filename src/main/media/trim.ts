/**
 * Cuts the ends off a recording. What can be copied is copied, so that it keeps its quality and takes no longer than
 * copying the file. Copied pictures can only begin with a key frame, and a page's recorder may write one in ten seconds:
 * there the pictures up to the first key frame are encoded again.
 */
import { rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { withTemporaryFolder } from '@main/files/temporary'
import { runFfmpeg } from '@main/programs/ffmpeg'
import { resolveFfprobePath } from '@main/programs/ffmpeg-path'
import { createLogger } from '@node/log'
import { LOCAL_MEDIA_ONLY } from '@node/processes/ffmpeg'
import { runProgram } from '@node/processes/run'
import { AppError, errorCode } from '@shared/errors'
import { MINUTE, type Seconds } from '@shared/time/durations'
import { lengthOf, type TimeSpan } from '@shared/time/spans'
import { runFfmpegToFile } from './ffmpeg-to-file'
import { concatLine, formatArgs, formatOf } from './film'
import { probes } from './probe'

const log = createLogger('trim')

interface TrimOptions {
  signal?: AbortSignal
  onProgress(percent: number): void
  /** Where else the whole film would be encoded, the cut begins with the key frame before its start. */
  mayBeginEarlier?: boolean
}

interface Trim extends TrimOptions {
  inputPath: string
  outputPath: string
  kept: TimeSpan
  hasVideo: boolean
}

/** Pictures of these codecs can follow others that another encoder made. */
const HEAD_ENCODERS: Record<string, string[]> = {
  vp8: ['libvpx', '-b:v', '6M', '-crf', '10'],
  vp9: ['libvpx-vp9', '-b:v', '0', '-crf', '30'],
}

/** Of a WebM. Films that count time in other units cannot be joined to one. */
const HEAD_TIME_BASE = '1/1000'

/** Where key frames are usual, the next one is found within this time. */
const FIRST_LOOK: Seconds = 30
/** Nobody sees that a film begins one picture early. */
const ONE_PICTURE: Seconds = 0.04
/** Copied sound begins at a packet, which in some files lies seconds before the wanted start. */
const MAX_SOUND_ERROR: Seconds = 0.1
/** Pictures may be stored in another order than they are shown. */
const MAX_REORDERING: Seconds = 0.5

const SOUND_ENCODERS: Record<string, string[]> = {
  webm: ['libopus', '-b:a', '96k'],
  matroska: ['libopus', '-b:a', '96k'],
  ogg: ['libopus', '-b:a', '96k'],
  mp3: ['libmp3lame', '-b:a', '160k'],
  wav: ['pcm_s16le'],
  flac: ['flac'],
}
const OTHER_SOUND_ENCODER = ['aac', '-b:a', '160k']

const VP9 = ['libvpx-vp9', '-deadline', 'realtime', '-cpu-used', '8', '-row-mt', '1', '-crf', '32', '-b:v', '0']
const H264 = ['libx264', '-preset', 'veryfast', '-crf', '20', '-pix_fmt', 'yuv420p']
const EVEN_SIZE = ['-vf', 'scale=trunc(iw/2)*2:trunc(ih/2)*2']

/** The cut keeps the container. Returns where it begins. After a failure there is no `outputPath`. */
export async function trimMedia(
  inputPath: string,
  outputPath: string,
  kept: TimeSpan,
  options: TrimOptions,
): Promise<Seconds> {
  if (!(kept.end > kept.start)) throw new AppError('BAD_INPUT', 'Invalid trim range')
  const hasVideo = (await probes.probe(inputPath, options.signal))?.hasVideo ?? false
  const trim = { inputPath, outputPath, kept, hasVideo, ...options }
  const copiedFrom = await copy(trim).catch((error: unknown) => {
    if (errorCode(error) === 'CANCELLED') throw error
    log.info('the recording cannot be copied, so it is encoded:', error)
    return null
  })
  if (copiedFrom === null) {
    await rm(outputPath, { force: true })
    await write(trim, encoderArgs(trim))
  }
  options.onProgress(100)
  return copiedFrom ?? kept.start
}

/** Returns where the copy begins, or null when it would not begin or end where it should. */
async function copy(trim: Trim): Promise<Seconds | null> {
  const { outputPath, kept, hasVideo, signal } = trim
  const start = await (hasVideo ? copyFilm(trim) : copySound(trim))
  if (start === null) return null
  const length = (await probes.probe(outputPath, signal))?.duration ?? 0
  const excess = length - (kept.end - start)
  // A film ends with its last picture, and nothing may have moved on the screen for a while.
  const isRight = hasVideo ? excess <= MAX_REORDERING : Math.abs(excess) <= MAX_SOUND_ERROR
  return isRight ? start : null
}

async function copySound(trim: Trim): Promise<Seconds> {
  // It takes a moment, and a bar that was full would begin again where the copy turns out to be inexact.
  const silently: Trim = { ...trim, onProgress() {} }
  await write(silently, ['-map', '0:a:0', '-vn', '-c', 'copy', '-avoid_negative_ts', 'make_zero'])
  return trim.kept.start
}

async function copyFilm(trim: Trim): Promise<Seconds | null> {
  const { kept, signal } = trim
  const { codec, timeBase, before, after } = await findKeyFrames(trim.inputPath, kept, signal)
  const streams = ['-map', '0:v:0', '-map', '0:a:0?', '-c', 'copy', '-copypriorss', '0']
  if (before === undefined) {
    // ffmpeg would take the first picture for an earlier one, and leave it out with all that build on it.
    if (kept.start > 0 && after - kept.start < MAX_REORDERING) return null
    await write(trim, streams, { readsFromBeginning: true })
    return kept.start
  }
  const encoder = timeBase === HEAD_TIME_BASE ? HEAD_ENCODERS[codec] : undefined
  if (encoder) {
    await withTemporaryFolder((folder) => copyWithNewHead(trim, folder, before, after, encoder))
    return kept.start
  }
  if (!trim.mayBeginEarlier && kept.start - before > ONE_PICTURE) return null
  await write({ ...trim, kept: { ...kept, start: before } }, streams)
  return before
}

async function copyWithNewHead(trim: Trim, folder: string, before: Seconds, after: Seconds, encoder: string[]) {
  const { inputPath, kept, onProgress } = trim
  const parts: string[] = []
  let headPercent = 0
  if (after > kept.start) {
    const headPath = join(folder, 'head.webm')
    const head = { start: kept.start, end: Math.min(after, kept.end) }
    headPercent = percentOf(kept, lengthOf(head))
    await encodeHead(trim, headPath, head, before, encoder)
    parts.push(concatLine(headPath), `duration ${lengthOf(head)}`)
  }
  if (after < kept.end) parts.push(concatLine(inputPath), `inpoint ${after}`, `outpoint ${kept.end}`)
  const listPath = join(folder, 'parts.txt')
  await writeFile(listPath, ['ffconcat version 1.0', ...parts].join('\n'))
  const pictures = ['-f', 'concat', '-safe', '0', '-i', listPath]
  const streams = ['-map', '0:v:0', '-map', '1:a:0?', '-c', 'copy', '-copypriorss', '0']
  const goOn = (percent: number) => onProgress(Math.max(headPercent, percent))
  await write({ ...trim, onProgress: goOn }, ['-map_metadata', '1', ...streams], { firstInput: pictures })
}

interface Inputs {
  /** Comes before the recording itself. */
  firstInput?: string[]
  /** In a film whose picture begins late, a seek would also skip the sound until then. */
  readsFromBeginning?: boolean
}

function write(trim: Trim, outputArgs: string[], { firstInput = [], readsFromBeginning }: Inputs = {}): Promise<void> {
  const { inputPath, outputPath, kept, hasVideo, signal, onProgress } = trim
  const from = kept.start > 0 ? ['-ss', exactly(kept.start)] : []
  const input = ['-i', inputPath]
  const inputs = [...firstInput, ...(readsFromBeginning ? [...input, ...from] : [...from, ...input])]
  const output = ['-t', lengthOf(kept).toFixed(3), '-sn', '-dn', ...outputArgs, ...formatArgs(outputPath, hasVideo)]
  return runFfmpegToFile({
    buildArgs: (partPath) => ['-y', ...inputs, ...output, partPath],
    outputPath,
    durationSec: lengthOf(kept),
    signal,
    onProgress,
    emptyMessage: 'the cut came out empty',
  })
}

function encoderArgs({ outputPath, hasVideo }: Trim): string[] {
  const format = formatOf(outputPath, hasVideo)
  if (!hasVideo) return ['-map', '0:a:0', '-vn', '-c:a', ...(SOUND_ENCODERS[format] ?? OTHER_SOUND_ENCODER)]
  const isWebm = format === 'webm' || format === 'matroska'
  const codecs = isWebm
    ? ['-c:v', ...VP9, '-c:a', 'libopus', '-b:a', '128k']
    : ['-c:v', ...H264, ...EVEN_SIZE, '-c:a', 'aac', '-b:a', '160k']
  return ['-map', '0:v:0', '-map', '0:a:0?', ...codecs]
}

/** The film begins with the picture that was on the screen, also where none was recorded for a while. */
async function encodeHead(
  { inputPath, kept, signal, onProgress }: Trim,
  path: string,
  head: TimeSpan,
  keyFrame: Seconds,
  encoder: string[],
) {
  const range = ['-ss', (head.start - keyFrame).toFixed(3), '-t', lengthOf(head).toFixed(3)]
  const picture = ['-map', '0:v:0', '-vf', 'fps=30', '-c:v', ...encoder]
  const inHaste = ['-deadline', 'realtime', '-cpu-used', '8', '-lag-in-frames', '0']
  await runFfmpeg(['-ss', exactly(keyFrame), '-i', inputPath, ...range, ...picture, ...inHaste, path], {
    timeoutMs: null,
    stallMs: MINUTE,
    graceMs: 0,
    signal,
    onProgress: (seconds) => onProgress(percentOf(kept, seconds)),
  })
}

/**
 * The last key frame up to `start`, which is missing before the first picture, and the first one from there on, which
 * may be after the end.
 */
async function findKeyFrames(path: string, { start, end }: TimeSpan, signal: AbortSignal | undefined) {
  for (const length of [FIRST_LOOK, end - start]) {
    const { times, ...picture } = await readKeyFrames(path, start, length, signal)
    const before = times.findLast((time) => time <= start)
    const after = times.find((time) => time >= start)
    if (after !== undefined) return { ...picture, before, after }
    if (length >= end - start) return { ...picture, before, after: end }
  }
  throw new AppError('NOT_FOUND', 'The film has no key frame')
}

async function readKeyFrames(path: string, start: Seconds, length: Seconds, signal: AbortSignal | undefined) {
  const entries = 'packet=pts_time,flags:stream=codec_name,time_base'
  const query = ['-select_streams', 'v:0', '-show_entries', entries, '-of', 'csv']
  const interval = ['-read_intervals', `${start.toFixed(3)}%${(start + length).toFixed(3)}`]
  const args = ['-v', 'error', ...query, ...interval, ...LOCAL_MEDIA_ONLY, path]
  const { stdout } = await runProgram(resolveFfprobePath(), args, { timeoutMs: 2 * MINUTE, signal })
  const [, codec = '', timeBase] = /^stream,(\w+),([\d/]+)/m.exec(stdout) ?? []
  return {
    codec,
    timeBase,
    times: [...stdout.matchAll(/^packet,([\d.]+),K/gm)].map(([, time]) => Number(time)),
  }
}

function percentOf(kept: TimeSpan, written: Seconds): number {
  return Math.min(100, Math.round((100 * written) / lengthOf(kept)))
}

/** With less, a film would begin with the key frame before the one that is meant. */
function exactly(time: Seconds): string {
  return time.toFixed(6)
}
