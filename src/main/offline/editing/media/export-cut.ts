/** Makes an MP4 of chosen parts of a recording, such as all but its silences, joined end to end. */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { OwnPath } from '@main/files/own-folders'
import { withTemporaryFolder } from '@main/files/temporary'
import { ProbeCache } from '@main/media/probe'
import { runFfmpeg } from '@main/programs/ffmpeg'
import { MINUTE, type Seconds } from '@shared/time/durations'
import { sortedByStart, type TimeSpan, totalLength } from '@shared/time/spans'
import * as z from 'zod'

const MAX_RANGES = 20_000
/** ffmpeg slows down with the square of the ranges, so a large cut is made in groups. */
const RANGES_PER_RUN = 100

const probes = new ProbeCache()

const keepRanges = z
  .array(
    z
      .object({ start: z.coerce.number().nonnegative(), end: z.coerce.number() })
      .refine(({ start, end }) => end > start),
  )
  .max(MAX_RANGES)

export interface ExportOptions {
  signal: AbortSignal
  onProgress(seconds: Seconds): void
}

/** In order of time. Null when one of them makes no sense. */
export function validRanges(ranges: unknown): TimeSpan[] | null {
  const { data } = keepRanges.safeParse(ranges)
  return data ? sortedByStart(data) : null
}

/** Replaces `target`. `ranges` come from `validRanges`. */
export async function exportCut(
  media: OwnPath,
  ranges: TimeSpan[],
  target: string,
  { signal, onProgress }: ExportOptions,
): Promise<void> {
  const hasVideo = (await probes.probe(media, signal))?.hasVideo ?? false
  const groups = Array.from({ length: Math.ceil(ranges.length / RANGES_PER_RUN) }, (_, index) =>
    ranges.slice(index * RANGES_PER_RUN, (index + 1) * RANGES_PER_RUN),
  )
  await withTemporaryFolder(async (folder) => {
    const run = (args: string[], doneSec: Seconds) =>
      runFfmpeg(args, { timeoutMs: null, stallMs: MINUTE, signal, onProgress: (sec) => onProgress(doneSec + sec) })
    const parts: string[] = []
    let doneSec = 0
    for (const group of groups) {
      const script = join(folder, 'filter.txt')
      const part = groups.length === 1 ? target : join(folder, `${parts.length}.mp4`)
      await writeFile(script, buildKeepFilter(group, hasVideo))
      await run(buildExportArgs(media, script, part, hasVideo), doneSec)
      doneSec += totalLength(group)
      parts.push(part)
    }
    if (parts.length === 1) return
    const list = join(folder, 'parts.txt')
    await writeFile(list, parts.map((part) => `file '${part.replaceAll("'", "'\\''")}'\n`).join(''))
    await run(['-y', '-f', 'concat', '-safe', '0', '-i', list, '-c', 'copy', '-movflags', '+faststart', target], 0)
  })
}

/** In ffmpeg's filter language. */
export function buildKeepFilter(ranges: TimeSpan[], hasVideo: boolean): string {
  const statements = ranges.flatMap(({ start, end }, index) => {
    const span = `start=${start.toFixed(3)}:end=${end.toFixed(3)}`
    const audio = `[0:a:0]atrim=${span},asetpts=PTS-STARTPTS[a${index}]`
    return hasVideo ? [audio, `[0:v:0]trim=${span},setpts=PTS-STARTPTS[v${index}]`] : audio
  })
  const inputs = ranges.map((_, index) => (hasVideo ? `[v${index}][a${index}]` : `[a${index}]`)).join('')
  const outputs = hasVideo ? '[outv][outa]' : '[outa]'
  const joined = `${inputs}concat=n=${ranges.length}:v=${Number(hasVideo)}:a=1${outputs}`
  return [...statements, joined].join(';\n')
}

function buildExportArgs(input: string, filterScript: string, output: string, hasVideo: boolean): string[] {
  const video = ['-map', '[outv]', '-map', '[outa]', '-c:v', 'libx264', '-preset', 'veryfast', '-crf', '23']
  return [
    ...['-y', '-i', input, '-filter_complex_script', filterScript],
    ...(hasVideo ? [...video, '-pix_fmt', 'yuv420p', '-movflags', '+faststart'] : ['-map', '[outa]']),
    ...['-c:a', 'aac', '-b:a', '128k', '-f', 'mp4', output],
  ]
}
