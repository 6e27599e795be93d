/** How bright a picture is, measured on RGBA pixels as a canvas gives them. */

interface LumaStats {
  mean: number
  max: number
  stdDev: number
  /** The number of pixels. */
  count: number
}

type Pixels = ArrayLike<number>

const BLACK_MEAN = 2
const BLACK_MAX = 16
/** A switch to another capture follows from this one, so it tolerates far less than a warning does. */
const UNIFORM_BLACK = { max: 4, stdDev: 0.5 }
const SENTINEL = [255, 0, 255] as const
const SENTINEL_TOLERANCE = 4

export function lumaOf(pixels: Pixels, offset: number): number {
  return 0.299 * (pixels[offset] ?? 0) + 0.587 * (pixels[offset + 1] ?? 0) + 0.114 * (pixels[offset + 2] ?? 0)
}

/** Null without a pixel. */
export function computeFrameLumaStats(pixels: Pixels): LumaStats | null {
  const count = Math.floor(pixels.length / 4)
  if (count === 0) return null
  let [sum, squares, max] = [0, 0, 0]
  for (let pixel = 0; pixel < count; pixel++) {
    const luma = lumaOf(pixels, pixel * 4)
    sum += luma
    squares += luma * luma
    max = Math.max(max, luma)
  }
  const mean = sum / count
  return { mean, max, stdDev: Math.sqrt(Math.max(0, squares / count - mean * mean)), count }
}

/** A dark screen with a bright pointer or taskbar is not black. */
export function classifyFrameBlack(pixels: Pixels): boolean {
  const stats = computeFrameLumaStats(pixels)
  return stats !== null && stats.mean < BLACK_MEAN && stats.max < BLACK_MAX
}

export function classifyFrameUniformBlack({ max, stdDev }: LumaStats): boolean {
  return max <= UNIFORM_BLACK.max && stdDev <= UNIFORM_BLACK.stdDev
}

/** All magenta, which browsers paint in place of a frame that they could not read back. */
export function isSentinelFrame(pixels: Pixels): boolean {
  const count = Math.floor(pixels.length / 4)
  for (let pixel = 0; pixel < count; pixel++) {
    const isSentinel = SENTINEL.every(
      (value, channel) => Math.abs((pixels[pixel * 4 + channel] ?? 0) - value) <= SENTINEL_TOLERANCE,
    )
    if (!isSentinel) return false
  }
  return count > 0
}
