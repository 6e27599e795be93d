/** The smaller copy of a screen video: an MP4 that plays everywhere and starts at once. */
import { constants, setPriority } from 'node:os'
import { runFfmpegToFile } from '@main/media/ffmpeg-to-file'
import { type FrameSize, probes } from '@main/media/probe'
import { AppError } from '@shared/errors'
import type { SyncVideoQuality } from '@shared/recordings/sync-video'
import { HOUR, type Seconds } from '@shared/time/durations'

/** Text on a screen stays readable at these values; what they save is motion. */
const SYNC_VIDEO_PRESETS: Record<SyncVideoQuality, { video: string[]; audioBitrate: string }> = {
  recommended: { video: h264({ crf: 26, frameRate: 30 }), audioBitrate: '96k' },
  smaller: { video: h264({ crf: 29, frameRate: 15 }), audioBitrate: '64k' },
  smallest: { video: h264({ crf: 33, frameRate: 8 }), audioBitrate: '48k' },
}

/** At the lowest priority it may get no time at all while the person works. */
const STALL_MS = HOUR

const LONG_SIDE = 1920
const SHORT_SIDE = 1080

interface VideoProbe extends FrameSize {
  /** 0 when the file does not tell. */
  durationSec: Seconds
  hasAudio: boolean
}

/** Null for a file without a picture. */
export async function probeVideo(path: string, signal?: AbortSignal): Promise<VideoProbe | null> {
  const probe = await probes.probe(path, signal)
  if (!probe?.frameSize) return null
  return { ...probe.frameSize, durationSec: probe.duration ?? 0, hasAudio: probe.hasAudio }
}

/** Full HD at most, and never above the source. The encoder takes only even numbers. */
export function syncVideoFrameSize({ width, height }: FrameSize): FrameSize {
  const scale = Math.min(1, LONG_SIDE / Math.max(width, height), SHORT_SIDE / Math.min(width, height))
  const even = (side: number) => Math.max(2, Math.floor((side * scale) / 2 + 1e-6) * 2)
  return { width: even(width), height: even(height) }
}

export function buildCompressArgs(
  inputPath: string,
  outputPath: string,
  { hasAudio, ...source }: VideoProbe,
  quality: SyncVideoQuality,
): string[] {
  const { video, audioBitrate } = SYNC_VIDEO_PRESETS[quality]
  const { width, height } = syncVideoFrameSize(source)
  const filters = [
    `scale=${width}:${height}:force_original_aspect_ratio=decrease`,
    `pad=${width}:${height}:(ow-iw)/2:(oh-ih)/2`,
    'setsar=1',
  ]
  return [
    ...['-y', '-i', inputPath, '-map', '0:v:0', ...(hasAudio ? ['-map', '0:a:0'] : [])],
    ...['-vf', filters.join(','), ...video, '-pix_fmt', 'yuv420p'],
    ...(hasAudio ? ['-c:a', 'aac', '-b:a', audioBitrate] : []),
    ...['-movflags', '+faststart', '-f', 'mp4', outputPath],
  ]
}

interface CompressInput {
  videoPath: string
  outputPath: string
  quality: SyncVideoQuality
  signal: AbortSignal
  /** From 0 to 1. */
  onProgress?(fraction: number): void
}

/** Until it is whole, the copy carries the suffix ".part". */
export async function compress({ videoPath, outputPath, quality, signal, onProgress }: CompressInput): Promise<void> {
  const probe = await probeVideo(videoPath, signal)
  signal.throwIfAborted()
  if (!probe) throw new AppError('NO_PICTURE', 'The screen video cannot be read')
  await runFfmpegToFile({
    buildArgs: (partPath) => buildCompressArgs(videoPath, partPath, probe, quality),
    outputPath,
    durationSec: probe.durationSec || null,
    stallMs: STALL_MS,
    signal,
    onStart: yieldToOthers,
    onProgress: (percent) => onProgress?.(percent / 100),
    emptyMessage: 'The screen video holds nothing.',
  })
}

/** The person goes on working beside it. */
function yieldToOthers(pid: number): void {
  try {
    setPriority(pid, constants.priority.PRIORITY_LOW)
  } catch {
    // It has ended already, or the system allows no change.
  }
}

/** The ffmpeg that Windows and macOS get knows no upper limit for the frame rate. */
function h264({ crf, frameRate }: { crf: number; frameRate: number }): string[] {
  return ['-c:v', 'libx264', '-preset', 'veryfast', '-crf', `${crf}`, '-r', `${frameRate}`]
}
