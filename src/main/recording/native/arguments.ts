/** What ffmpeg is told, to record a display. */
import type { Rectangle, Size } from '@shared/geometry'
import type { Seconds } from '@shared/time/durations'

export type VideoEncoder = 'h264_nvenc' | 'libx264'

/** Where the picture comes from. */
export type CaptureInput =
  | { backend: 'gdigrab'; region: Rectangle }
  /** A display's pictures as its graphics card holds them. It is faster, but Windows alone knows which display that is. */
  | { backend: 'ddagrab' }
  /** Input arguments of another system, such as macOS. */
  | { backend: 'other'; args: string[] }

export interface CaptureLine {
  input: CaptureInput
  /** Of the source, in the screen's own pixels. */
  size: Size
  outputPath: string
  frameRate: number
  resolution?: string
  cursor?: boolean
  encoder?: VideoEncoder
}

interface CaptureScale {
  /** Undefined for a preset that is not known. */
  requestedHeight: number | undefined
  outputHeight: number
  /** Null when the picture stays as it is: it is never scaled up. */
  filter: string | null
}

const PRESET_HEIGHTS: Record<string, number> = { '4k': 2160, '1080p': 1080, '720p': 720, '480p': 480 }

/** H.264 takes no odd width or height. */
const EVEN_SIZE = 'crop=trunc(iw/2)*2:trunc(ih/2)*2'

/** A usual MP4 has its index at the end and is lost without it. This one is a playable film after every second. */
const CRASH_SAFE = ['-movflags', '+empty_moov+default_base_moof', '-frag_duration', '1000000', '-flush_packets', '1']

/** A film is cut at its key frames. Left to themselves, the encoders write one in eight seconds. */
const KEY_FRAME_SEC: Seconds = 2

const PRESET = 'veryfast'
const QUALITY = 23

export function resolveCaptureScale(nativeHeight: number, resolution?: string): CaptureScale {
  const requestedHeight = resolution === undefined ? undefined : PRESET_HEIGHTS[resolution]
  return requestedHeight && requestedHeight < nativeHeight
    ? { requestedHeight, outputHeight: requestedHeight, filter: `scale=-2:${requestedHeight}` }
    : { requestedHeight, outputHeight: nativeHeight, filter: null }
}

export function buildFfmpegCaptureArgs(line: CaptureLine): string[] {
  const { input, size, outputPath, frameRate, resolution, encoder = 'libx264' } = line
  const { filter } = resolveCaptureScale(size.height, resolution)
  const isOdd = size.width % 2 !== 0 || size.height % 2 !== 0
  const sizeFilter = filter ?? (isOdd ? EVEN_SIZE : null)
  // The graphics card can encode its own pictures as they are. Anything else needs them in memory.
  const staysOnCard = input.backend === 'ddagrab' && encoder === 'h264_nvenc' && !sizeFilter
  const filters = [
    input.backend === 'ddagrab' && !staysOnCard && 'hwdownload,format=bgra',
    // Its own frame rate makes this input fail.
    input.backend === 'other' && `fps=${frameRate}`,
    sizeFilter,
    input.backend === 'other' && 'format=yuv420p',
  ].filter((each) => typeof each === 'string')
  return [
    '-y',
    ...buildInputArgs(line),
    ...(filters.length > 0 ? ['-vf', filters.join(',')] : []),
    ...buildEncoderOutputArgs(encoder, PRESET, QUALITY, staysOnCard),
    ...['-g', `${Math.round(KEY_FRAME_SEC * frameRate)}`],
    ...CRASH_SAFE,
    outputPath,
  ]
}

function buildInputArgs({ input, frameRate, cursor = true }: CaptureLine): string[] {
  if (input.backend === 'gdigrab') return buildGdigrabInputArgs(input.region, frameRate, cursor)
  if (input.backend === 'ddagrab') return buildDdagrabInputArgs(frameRate, cursor)
  return input.args
}

export function buildGdigrabInputArgs(region: Rectangle, frameRate = 30, cursor = true): string[] {
  return [
    ...['-f', 'gdigrab', '-framerate', `${frameRate}`, '-draw_mouse', cursor ? '1' : '0'],
    ...['-offset_x', `${region.x}`, '-offset_y', `${region.y}`, '-video_size', `${region.width}x${region.height}`],
    ...['-i', 'desktop'],
  ]
}

export function buildDdagrabInputArgs(frameRate: number, cursor: boolean): string[] {
  return ['-f', 'lavfi', '-i', `ddagrab=output_idx=0:framerate=${frameRate}:draw_mouse=${cursor ? 1 : 0}`]
}

export function buildAvfoundationInputArgs(screenIndex: number, cursor = true): string[] {
  return [
    ...['-f', 'avfoundation', '-capture_cursor', cursor ? '1' : '0', '-use_wallclock_as_timestamps', '1'],
    ...['-i', `${screenIndex}:none`],
  ]
}

export function buildEncoderOutputArgs(
  encoder: VideoEncoder,
  preset: string,
  quality: number,
  hwFrames = false,
): string[] {
  const codec =
    encoder === 'h264_nvenc'
      ? ['-c:v', 'h264_nvenc', '-preset', 'p4', '-rc', 'vbr', '-cq', `${quality}`]
      : ['-c:v', 'libx264', '-preset', preset, '-crf', `${quality}`]
  return hwFrames ? codec : [...codec, '-pix_fmt', 'yuv420p']
}
