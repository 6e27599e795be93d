/** The silent stretches of a recording. Hours of sound take a while to scan, so they are remembered until the file changes. */
import { readFile, stat } from 'node:fs/promises'
import type { OwnPath } from '@main/files/own-folders'
import { measureDuration } from '@main/media/duration'
import { writeFileBesideTranscript } from '@main/offline/recordings/staging-file'
import { runFfmpeg } from '@main/programs/ffmpeg'
import { createLogger } from '@node/log'
import { parseJsonAs } from '@shared/schemas'
import { MINUTE, type Seconds } from '@shared/time/durations'
import type { TimeSpan } from '@shared/time/spans'
import * as z from 'zod'

const log = createLogger('silence')

/** Quieter than speech into a distant microphone, louder than the hiss of a laptop's. */
const DETECT_SILENCES = 'silencedetect=noise=-40dB:duration=1'

/**
 * Limits the time without a sign of life, not the whole scan, which may take long and so has no
 * timeout of its own.
 */
const STALL_TIMEOUT_MS = MINUTE

/**
 * Size and modification time tie the list to one state of the media file.
 */
const cacheFile = z.object({
  v: z.literal(1),
  size: z.number(),
  mtimeMs: z.number(),
  silences: z.array(z.object({ start: z.number(), end: z.number() })),
})

interface Scan {
  signal: AbortSignal
  onProgress(percent: number): void
}

/**
 * A remembered list comes back without a scan and without any progress.
 */
export async function getSilences(media: OwnPath, scan: Scan): Promise<TimeSpan[]> {
  const cached = await readCachedSilences(media)
  if (cached) return cached
  // Taken before the scan, so that a change during it can be noticed when the result is saved.
  const { mtimeMs } = await stat(media)
  const silences = await detectSilences(media, scan)
  await writeCachedSilences(media, silences, mtimeMs)
  return silences
}

async function detectSilences(media: OwnPath, { signal, onProgress }: Scan): Promise<TimeSpan[]> {
  onProgress(0)
  const durationSec = await measureDuration(media, signal)
  const lines: string[] = []
  let heardSec: Seconds = 0
  // Decodes the first audio track and throws the output away; the findings arrive as log lines.
  await runFfmpeg(['-i', media, '-map', '0:a:0', '-af', DETECT_SILENCES, '-f', 'null', '-'], {
    timeoutMs: null,
    stallMs: STALL_TIMEOUT_MS,
    graceMs: 0,
    signal,
    onLogLine: (line) => line.includes('silence_') && lines.push(line),
    // The last time reported also serves as the end of the sound, for a silence that is still open
    // then.
    onProgress: (seconds) => {
      heardSec = seconds
      // A length of zero would divide by zero, and a measured length that is a little short would
      // lead past 100.
      if (durationSec > 0) onProgress(Math.min(100, Math.round((100 * seconds) / durationSec)))
    },
  })
  return parseSilenceDetect(lines, heardSec)
}

/** A silence that lasts to the end has no line of its own for that. */
export function parseSilenceDetect(lines: string[], duration: Seconds): TimeSpan[] {
  const silences: TimeSpan[] = []
  let open: Seconds | null = null
  // Drops a stretch without length, and does nothing for an end without a start.
  const close = (end: Seconds) => {
    if (open !== null && end > open) silences.push({ start: open, end })
    open = null
  }
  for (const line of lines) {
    // "silence_end: 3.25 | x" gives the edge "end" and the time 3.25. A line that doesn't match
    // leaves both undefined and is passed over.
    const [, edge, time] = /silence_(start|end):\s*(-?[\d.]+)/.exec(line) ?? []
    // ffmpeg can report a start slightly below zero. A second start replaces an open one.
    if (edge === 'start') open = Math.max(0, Number(time))
    else if (edge === 'end') close(Number(time))
  }
  close(duration)
  return silences
}

async function readCachedSilences(media: OwnPath): Promise<TimeSpan[] | null> {
  // If either read fails, both count as missing and the answer is null, which leads to a new scan.
  const [text, stats] = await Promise.all([readFile(cachePathOf(media), 'utf8'), stat(media)]).catch(() => [null, null])
  const cached = parseJsonAs(cacheFile, text)
  return cached && cached.size === stats?.size && cached.mtimeMs === stats.mtimeMs ? cached.silences : null
}

/**
 * A failure is only logged, since the caller already has its silences and loses no more than the
 * memory of them.
 */
async function writeCachedSilences(media: OwnPath, silences: TimeSpan[], scannedMtimeMs: number): Promise<void> {
  try {
    const { size, mtimeMs } = await stat(media)
    // It was trimmed meanwhile.
    if (mtimeMs !== scannedMtimeMs) return
    const content = JSON.stringify({ v: 1, size, mtimeMs, silences })
    await writeFileBesideTranscript(cachePathOf(media), content)
  } catch (error) {
    log.warn('could not save the silence map:', error)
  }
}

/** Beside the recording, so that it is deleted with it. */
function cachePathOf(media: OwnPath): string {
  return `${media}.silences`
}
