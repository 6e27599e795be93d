/** Makes an MP4 of chosen parts of a recording, such as all but its silences, joined end to end. */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { OwnPath } from '@main/files/own-folders'
import { withTemporaryFolder } from '@main/files/temporary'
import { runFfmpegToFile } from '@main/media/ffmpeg-to-file'
import { concatLine } from '@main/media/film'
import type { Seconds } from '@shared/time/durations'
import { type TimeSpan, totalLength } from '@shared/time/spans'

/** ffmpeg slows down with the square of the ranges, so a large cut is made in groups. */
const RANGES_PER_RUN = 100

/**
 * `onProgress` gets whole percents of the entire cut, not of a single run.
 */
interface CutOptions {
  hasVideo: boolean
  signal: AbortSignal
  onProgress(percent: number): void
}

/** Replaces `target`. The ranges are in order of time. */
export async function exportCut(
  media: OwnPath,
  ranges: TimeSpan[],
  target: string,
  { hasVideo, signal, onProgress }: CutOptions,
): Promise<void> {
  // 105 ranges give two groups, of 100 and of 5.
  const groups = Array.from({ length: Math.ceil(ranges.length / RANGES_PER_RUN) }, (_, index) =>
    ranges.slice(index * RANGES_PER_RUN, (index + 1) * RANGES_PER_RUN),
  )
  const totalSec = totalLength(ranges)
  const output = { signal, emptyMessage: 'These parts hold nothing.' }
  await withTemporaryFolder(async (folder) => {
    const parts: string[] = []
    let doneSec: Seconds = 0
    for (const group of groups) {
      const durationSec = totalLength(group)
      // Or each run would decode all that lies before its group.
      const from = group[0]?.start ?? 0
      // Seeking before the input makes its clock start at `from`, so the ranges move along: 4 to 6
      // becomes 0 to 2. As the ranges are in order, none turns negative.
      const ranges = group.map(({ start, end }) => ({ start: start - from, end: end - from }))
      // Each round overwrites this file, which works because the runs follow one another.
      const script = join(folder, 'filter.txt')
      // A single group goes straight to the target. Several become 0.mp4, 1.mp4 and so on in the
      // temporary folder, to be joined below.
      const outputPath = groups.length === 1 ? target : join(folder, `${parts.length}.mp4`)
      await writeFile(script, buildKeepFilter(ranges, hasVideo))
      await runFfmpegToFile({
        ...output,
        buildArgs: (partPath) => buildExportArgs(['-ss', `${from}`, '-i', media], script, partPath, hasVideo),
        outputPath,
        durationSec,
        // Weighted by length: with groups of 10 and 0.5 seconds, half of the second one gives
        // (1000 + 25) / 10.5, so 98.
        onProgress: (percent) => onProgress(Math.round((100 * doneSec + percent * durationSec) / totalSec)),
      })
      doneSec += durationSec
      parts.push(outputPath)
    }
    if (parts.length === 1) return
    const list = join(folder, 'parts.txt')
    await writeFile(list, parts.map(concatLine).join('\n'))
    // The parts share one set of encoder options, so their streams can be copied without a second
    // encoding. `-safe 0` lets the list name absolute paths.
    await runFfmpegToFile({
      ...output,
      buildArgs: (partPath) => [
        ...['-y', '-f', 'concat', '-safe', '0', '-i', list, '-c', 'copy'],
        ...['-movflags', '+faststart', '-f', 'mp4', partPath],
      ],
      outputPath: target,
      durationSec: null,
    })
  })
}

/** In ffmpeg's filter language. */
function buildKeepFilter(ranges: TimeSpan[], hasVideo: boolean): string {
  // A trimmed piece keeps its old timestamps, and concat expects each piece to begin at zero,
  // hence the setpts.
  const statements = ranges.flatMap(({ start, end }, index) => {
    const span = `start=${start.toFixed(3)}:end=${end.toFixed(3)}`
    const audio = `[0:a:0]atrim=${span},asetpts=PTS-STARTPTS[a${index}]`
    return hasVideo ? [audio, `[0:v:0]trim=${span},setpts=PTS-STARTPTS[v${index}]`] : audio
  })
  // concat wants the streams piece by piece, with the picture before the sound: [v0][a0][v1][a1].
  const inputs = ranges.map((_, index) => (hasVideo ? `[v${index}][a${index}]` : `[a${index}]`)).join('')
  const outputs = hasVideo ? '[outv][outa]' : '[outa]'
  const joined = `${inputs}concat=n=${ranges.length}:v=${Number(hasVideo)}:a=1${outputs}`
  return [...statements, joined].join(';\n')
}

/**
 * The input options come first, so that `-ss` stays in front of `-i`. The picture is mapped only
 * if there is one, because [outv] doesn't exist otherwise.
 */
function buildExportArgs(input: string[], filterScript: string, output: string, hasVideo: boolean): string[] {
  const video = ['-map', '[outv]', '-map', '[outa]', '-c:v', 'libx264', '-preset', 'veryfast', '-crf', '23']
  return [
    ...['-y', ...input, '-filter_complex_script', filterScript],
    ...(hasVideo ? [...video, '-pix_fmt', 'yuv420p', '-movflags', '+faststart'] : ['-map', '[outa]']),
    ...['-c:a', 'aac', '-b:a', '128k', '-f', 'mp4', output],
  ]
}
