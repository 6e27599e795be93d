/** What ffmpeg says while it looks for devices and records a display. */

import type { Size } from '@shared/geometry'
import { MINUTE, type Milliseconds, SECOND } from '@shared/time/durations'

export type NvencFailure = 'encoder-absent' | 'argument-rejected' | 'init-failed' | 'probe-error'

const NVENC_FAILURES: [NvencFailure, RegExp][] = [
  ['encoder-absent', /Unknown encoder/i],
  [
    'argument-rejected',
    /Unrecognized option|Error splitting the argument list|Undefined constant or missing|Error setting option|Option.*not found|Invalid value.*for option/i,
  ],
  [
    'init-failed',
    /Cannot load nvcuda|Cannot init CUDA|No capable devices|No NVENC capable devices|OpenEncodeSessionEx|Cannot get the preset configuration|InitializeEncoder|\b(?:nvenc|cuda)\b/i,
  ],
]

export function classifyNvencProbeStderr(text: string): NvencFailure {
  return NVENC_FAILURES.find(([, pattern]) => pattern.test(text))?.[0] ?? 'probe-error'
}

/** A time proves only that ffmpeg runs: it is there before the first frame. */
export function parseFfmpegTimeSeconds(text: string): number | null {
  const match = text.match(/time=(\d+):(\d\d):(\d\d\.\d+)/)
  return match && Number(match[1]) * 3600 + Number(match[2]) * 60 + Number(match[3])
}

/** When a live input gave its first picture. Null where it does not say. */
export function parseCaptureStart(text: string): Milliseconds | null {
  const startedAt = Number(text.match(/, start: (\d+\.\d+)/)?.[1]) * SECOND
  return startedAt > 0 && Math.abs(Date.now() - startedAt) < MINUTE ? startedAt : null
}

export function parseFfmpegFrameCount(text: string): number | null {
  const count = [...text.matchAll(/frame=\s*(\d+)/g)].at(-1)?.[1]
  return count === undefined ? null : Number(count)
}

/** The size of the display that ffmpeg opened on the graphics card. Null until it has one. */
export function parseDdagrabSize(text: string): Size | null {
  const match =
    text.match(/Opened dxgi output \d+ with dimensions (\d+)x(\d+)/i) ??
    text.match(/Stream #0:0: Video: wrapped_avframe, d3d11.*?, (\d+)x(\d+)/)
  const [width, height] = match?.slice(1).map(Number) ?? []
  return width && height ? { width, height } : null
}

/** The first screen among the cameras that macOS lists. */
export function parseAvfoundationScreenIndex(text: string): number | null {
  const [, afterVideo = ''] = text.split(/AVFoundation video devices:/i)
  const [videoDevices = ''] = afterVideo.split(/AVFoundation audio devices:/i)
  const index = videoDevices.match(/\[(\d+)\]\s+Capture screen\b/i)?.[1]
  return index === undefined ? null : Number(index)
}

export function lastLines(text: string): string {
  return text
    .trim()
    .split(/[\r\n]+/)
    .slice(-3)
    .join(' | ')
}
