import type { QualityPreset, VideoResolution } from '@shared/recordings/screen-session'
import type { RecordingOptions } from './types'

const PRESET_HEIGHTS: Record<VideoResolution, number> = { '4k': 2160, '1080p': 1080, '720p': 720, '480p': 480 }

/** Enough for moving pictures. A still screen takes far less by itself. */
const BITS_PER_PIXEL = 0.08

const VIDEO_TYPES = ['video/webm;codecs=vp9,opus', 'video/webm;codecs=vp8,opus', 'video/webm']

export function parseQuality(preset: QualityPreset): Pick<RecordingOptions, 'resolution' | 'frameRate'> {
  const [resolution, frameRate] = preset.split('-')
  return { resolution: resolution as VideoResolution, frameRate: Number(frameRate) }
}

/** Undefined for a preset that this version does not know. */
export function presetHeight(resolution: VideoResolution): number | undefined {
  return PRESET_HEIGHTS[resolution]
}

/** A larger source is scaled down to the preset, a smaller one is left alone. */
export function captureConstraints({ resolution, frameRate }: RecordingOptions): MediaTrackConstraints {
  const height = presetHeight(resolution)
  return { frameRate: { ideal: frameRate, max: frameRate }, ...(height && { height: { max: height } }) }
}

export function videoBitRate({ width = 1920, height = 1080 }: MediaTrackSettings, frameRate: number): number {
  return Math.round(width * height * frameRate * BITS_PER_PIXEL)
}

export function findVideoType(): string {
  return VIDEO_TYPES.find((type) => MediaRecorder.isTypeSupported(type)) ?? 'video/webm'
}
