/** What ffmpeg is told to cut or convert. */
import type { ClipRequest } from '@bridge/namespaces/clip'
import type { Seconds } from '@shared/time/durations'
import { SaveMediaError } from './error'

const MAX_CLIP_SECONDS: Seconds = 21_600
const MIN_CLIP_SECONDS: Seconds = 0.1

export type ClipMode = ClipRequest['mode']

export interface ClipRange {
  startSec: Seconds
  durationSec: Seconds
}

const AS_M4A = ['-c:a', 'aac', '-b:a', '160k', '-movflags', '+faststart', '-f', 'ipod']
const AS_MP4 = ['-c:a', 'aac', '-b:a', '160k', '-movflags', '+faststart', '-f', 'mp4']
/** H.264 in its usual pixel format refuses odd sizes. */
const EVEN_SIZE = 'scale=trunc(iw/2)*2:trunc(ih/2)*2'

/**
 * A screen recording has a new picture only when something moves. Reading from this long before the start, the clip
 * begins with the picture that was on the screen, not with the next one.
 */
const LEAD_SECONDS: Seconds = 10
const USUAL_FRAME_RATES = { min: 10, max: 60 }
const DEFAULT_FRAME_RATE = 30

export function clipExtension(mode: ClipMode): '.m4a' | '.mp4' {
  return mode === 'audio' ? '.m4a' : '.mp4'
}

export function validateClipRange(startSec: number, endSec: number): ClipRange {
  if (!Number.isFinite(startSec) || !Number.isFinite(endSec) || startSec < 0) {
    throw new SaveMediaError('bad_input', 'The clip start and end must be numbers, and the start cannot be negative.')
  }
  // 10.1 - 10 is a little less than 0.1.
  const durationSec = Math.round((endSec - startSec) * 1000) / 1000
  if (durationSec < MIN_CLIP_SECONDS) throw new SaveMediaError('bad_input', 'The clip end must be after its start.')
  if (durationSec > MAX_CLIP_SECONDS) throw new SaveMediaError('bad_input', 'A clip can be at most 6 hours long.')
  return { startSec, durationSec }
}

/** Null unless the end is after a start that is not negative. */
export function readKeepRange(range: { startSec: unknown; endSec: unknown } | null | undefined): ClipRange | null {
  const { startSec, endSec } = range ?? {}
  if (typeof startSec !== 'number' || typeof endSec !== 'number') return null
  return startSec >= 0 && endSec > startSec ? { startSec, durationSec: endSec - startSec } : null
}

export function buildClipArgs(
  input: string,
  output: string,
  { startSec, durationSec }: ClipRange,
  mode: ClipMode,
  frameRate: number | null = null,
): string[] {
  const length = ['-t', durationSec.toFixed(3), '-sn', '-dn']
  if (mode === 'audio') {
    return ['-y', '-ss', startSec.toFixed(3), '-i', input, ...length, '-vn', '-map', '0:a:0', ...AS_M4A, output]
  }
  const leadSec = Math.min(LEAD_SECONDS, startSec)
  return [
    ...['-y', '-ss', (startSec - leadSec).toFixed(3), '-i', input, '-ss', leadSec.toFixed(3), ...length],
    ...['-map', '0:V:0', '-map', '0:a:0?', '-vf', `fps=${usualFrameRate(frameRate)},${EVEN_SIZE}`],
    ...['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '20', '-pix_fmt', 'yuv420p', ...AS_MP4, output],
  ]
}

export function buildM4aArgs(input: string, output: string): string[] {
  return ['-y', '-i', input, '-vn', '-sn', '-dn', '-map', '0:a:0', ...AS_M4A, output]
}

function usualFrameRate(frameRate: number | null): number {
  const { min, max } = USUAL_FRAME_RATES
  return frameRate !== null && frameRate >= min && frameRate <= max ? frameRate : DEFAULT_FRAME_RATE
}
