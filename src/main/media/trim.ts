/**
 * Cuts a film in about the time that copying it takes. Copied pictures can only begin with a key frame, and a page's
 * recorder may write one in ten seconds. So the pictures up to the first key frame are encoded again.
 */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { withTemporaryFolder } from '@main/files/temporary'
import { runFfmpeg } from '@main/programs/ffmpeg'
import { resolveFfprobePath } from '@main/programs/ffmpeg-path'
import { LOCAL_MEDIA_ONLY } from '@node/processes/ffmpeg'
import { runProgram } from '@node/processes/run'
import { AppError } from '@shared/errors'
import { MINUTE, type Seconds } from '@shared/time/durations'
import { runFfmpegToFile } from './ffmpeg-to-file'
import { formatArgs } from './film'

interface Range {
  start: Seconds
  end: Seconds
}

/** Pictures of these codecs can follow others that another encoder made. */
const ENCODERS: Record<string, string[]> = {
  vp8: ['libvpx', '-b:v', '6M', '-crf', '10'],
  vp9: ['libvpx-vp9', '-b:v', '0', '-crf', '30'],
}

/** Where key frames are usual, the next one is found within this time. */
const FIRST_LOOK: Seconds = 30

/** Returns where the cut film begins: at `start`, or with the key frame before it where nothing can be encoded. */
export async function trimVideo(
  inputPath: string,
  outputPath: string,
  { start, end }: Range,
  onProgress: (percent: number) => void,
): Promise<Seconds> {
  if (!(end > start)) throw new AppError('BAD_INPUT', 'Invalid trim range')
  const { codec, before, after } = await findKeyFrames(inputPath, { start, end })
  const encoder = ENCODERS[codec]
  const cut = { start: encoder ? start : before, end }
  await withTemporaryFolder(async (folder) => {
    const parts: string[] = []
    const copyFrom = encoder ? after : before
    if (encoder && copyFrom > start) {
      const headPath = join(folder, 'head.webm')
      const head = { start, end: Math.min(copyFrom, end) }
      await encodeHead(inputPath, headPath, head, before, encoder)
      parts.push(`file ${quote(headPath)}`, `duration ${head.end - head.start}`)
    }
    if (copyFrom < end) parts.push(`file ${quote(inputPath)}`, `inpoint ${copyFrom}`, `outpoint ${end}`)
    const listPath = join(folder, 'parts.txt')
    await writeFile(listPath, ['ffconcat version 1.0', ...parts].join('\n'))
    await runFfmpegToFile({
      buildArgs: (partPath) => [
        ...['-y', '-f', 'concat', '-safe', '0', '-i', listPath],
        ...['-ss', cut.start.toFixed(3), '-t', (end - cut.start).toFixed(3), '-i', inputPath],
        ...['-map', '0:v:0', '-map', '1:a:0?', '-c', 'copy', '-copypriorss', '0', ...formatArgs(outputPath), partPath],
      ],
      outputPath,
      durationSec: end - cut.start,
      onProgress,
      emptyMessage: 'The chosen part of the recording is empty.',
    })
  })
  onProgress(100)
  return cut.start
}

/** It begins with the picture that was on the screen, also where none was recorded for a while. */
async function encodeHead(inputPath: string, path: string, head: Range, keyFrame: Seconds, encoder: string[]) {
  const range = ['-ss', (head.start - keyFrame).toFixed(3), '-t', (head.end - head.start).toFixed(3)]
  const picture = ['-map', '0:v:0', '-vf', 'fps=30', '-c:v', ...encoder]
  const inHaste = ['-deadline', 'realtime', '-cpu-used', '8', '-lag-in-frames', '0']
  await runFfmpeg(['-ss', keyFrame.toFixed(3), '-i', inputPath, ...range, ...picture, ...inHaste, path], {
    timeoutMs: null,
    stallMs: MINUTE,
  })
}

/** The last key frame up to `start` and the first one from there on, which may be after the end. */
async function findKeyFrames(path: string, { start, end }: Range) {
  for (const length of [FIRST_LOOK, end - start]) {
    const { codec, times } = await readKeyFrames(path, start, length)
    const before = times.findLast((time) => time <= start) ?? 0
    const after = times.find((time) => time >= start)
    if (after !== undefined) return { codec, before, after }
    if (length >= end - start) return { codec, before, after: end }
  }
  throw new AppError('NOT_FOUND', 'The film has no key frame')
}

async function readKeyFrames(path: string, start: Seconds, length: Seconds) {
  const query = ['-select_streams', 'v:0', '-show_entries', 'packet=pts_time,flags:stream=codec_name', '-of', 'csv']
  const interval = ['-read_intervals', `${start.toFixed(3)}%${(start + length).toFixed(3)}`]
  const args = ['-v', 'error', ...query, ...interval, ...LOCAL_MEDIA_ONLY, path]
  const { stdout } = await runProgram(resolveFfprobePath(), args, { timeoutMs: 2 * MINUTE })
  return {
    codec: /^stream,(\w+)/m.exec(stdout)?.[1] ?? '',
    times: [...stdout.matchAll(/^packet,([\d.]+),K/gm)].map(([, time]) => Number(time)),
  }
}

function quote(path: string): string {
  return `'${path.replaceAll("'", "'\\''")}'`
}
