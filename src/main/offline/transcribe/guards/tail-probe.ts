import { resolve } from 'node:path'
import { runFfmpeg } from '@main/programs/ffmpeg'
import { MINUTE, type Seconds } from '@shared/time/durations'

const PROBE_TIMEOUT_MS = 5 * MINUTE
const SILENCE_NOISE_FLOOR_DB = -45
const SILENCE_MIN_DURATION_SEC = 1

/** The seconds that are not silent from `startSec` on, or null when they could not be measured. Never throws. */
export async function probeTailSpeech(
  mediaPath: string,
  startSec: Seconds,
  windowSec: Seconds,
  signal?: AbortSignal,
): Promise<Seconds | null> {
  const filter = `silencedetect=noise=${SILENCE_NOISE_FLOOR_DB}dB:d=${SILENCE_MIN_DURATION_SEC}`
  const input = ['-ss', startSec.toFixed(3), '-t', windowSec.toFixed(3), '-i', resolve(mediaPath)]
  const lines: string[] = []
  let decodedSec = 0
  try {
    await runFfmpeg([...input, '-vn', '-af', filter, '-f', 'null', '-'], {
      timeoutMs: PROBE_TIMEOUT_MS,
      signal,
      onProgress: (seconds) => {
        decodedSec = seconds
      },
      onLogLine: (line) => {
        if (line.startsWith('[silencedetect')) lines.push(line)
      },
    })
  } catch {
    return null
  }
  // A file may declare more than it holds, and what is not there is not speech.
  return sumSpeechSeconds(lines.join('\n'), Math.min(windowSec, decodedSec))
}

/** Reads the output of `silencedetect`. Null for a malformed value, which would pass for speech. */
export function sumSpeechSeconds(output: string, windowSec: Seconds): Seconds | null {
  const valuesOf = (pattern: RegExp) => Array.from(output.matchAll(pattern), (match) => Number(match[1]))
  const starts = valuesOf(/silence_start: *(\S+)/g)
  const durations = valuesOf(/silence_duration: *(\S+)/g)
  if (![...starts, ...durations].every(Number.isFinite)) return null
  const closing = starts.length > durations.length ? Math.max(0, windowSec - (starts.at(-1) ?? 0)) : 0
  return Math.max(0, windowSec - durations.reduce((sum, duration) => sum + duration, closing))
}
