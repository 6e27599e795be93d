/** The tray's images are drawn, not loaded: our five rounded bars, and a dot while something records. */
import type { Bitmap } from '@shell/api'

interface Colour {
  r: number
  g: number
  b: number
}

interface TrayBarsStyle {
  ink?: Colour
  /** Null draws no dot. */
  dot?: Colour | null
}

const TRAY_BARS_SIZE = 32
const SCALE = 2

/** Bar heights in twentieths of `BARS_HEIGHT`. The first frame is the logo; the last two bars stay under the dot. */
export const TRAY_BAR_FRAMES = [
  [7, 14, 20, 13, 8],
  [11, 19, 13, 8, 6],
  [15, 10, 17, 11, 4],
  [9, 16, 9, 6, 7],
]
const BARS_LEFT = 2
const BARS_TOP = 3
const BARS_HEIGHT = 26
const BAR_WIDTH = 4
const BAR_GAP = 2
const DOT_CENTER = { x: 27.5, y: 4.5 }
const DOT_RADIUS = 4.5

/** Both stand out on light and on dark panels, whose colour no desktop tells us. */
const ACCENT: Colour = { r: 0xfa, g: 0x8c, b: 0x16 }
const TRAY_REC: Colour = { r: 0xf4, g: 0x48, b: 0x3f }

const SAMPLE_OFFSETS = [0.125, 0.375, 0.625, 0.875]

export function stillTrayIcon(isRecording: boolean): Bitmap {
  return trayBarsBitmap(0, isRecording ? { ink: TRAY_REC } : { dot: null })
}

export function trayBarsBitmap(frame: number, { ink = ACCENT, dot = TRAY_REC }: TrayBarsStyle = {}): Bitmap {
  const pixels = new Uint8Array(TRAY_BARS_SIZE * TRAY_BARS_SIZE * 4)
  const middle = BARS_TOP + BARS_HEIGHT / 2
  TRAY_BAR_FRAMES.at(frame % TRAY_BAR_FRAMES.length)?.forEach((twentieths, index) => {
    const height = Math.max(BAR_WIDTH, (twentieths / 20) * BARS_HEIGHT)
    paintCapsule(pixels, ink, BARS_LEFT + index * (BAR_WIDTH + BAR_GAP), middle - height / 2, BAR_WIDTH, height)
  })
  // A capsule as high as it is wide is a disc.
  if (dot)
    paintCapsule(pixels, dot, DOT_CENTER.x - DOT_RADIUS, DOT_CENTER.y - DOT_RADIUS, 2 * DOT_RADIUS, 2 * DOT_RADIUS)
  premultiply(pixels)
  return { width: TRAY_BARS_SIZE, height: TRAY_BARS_SIZE, scale: SCALE, pixels }
}

function paintCapsule(pixels: Uint8Array, colour: Colour, left: number, top: number, width: number, height: number) {
  for (let y = Math.floor(top); y < Math.ceil(top + height); y++) {
    for (let x = Math.floor(left); x < Math.ceil(left + width); x++) {
      blend(pixels, x, y, colour, capsuleCoverage(x, y, left, top, width, height))
    }
  }
}

/** The share of a pixel that lies inside an upright bar with round ends. */
function capsuleCoverage(px: number, py: number, left: number, top: number, width: number, height: number) {
  const radius = width / 2
  let hits = 0
  for (const y of SAMPLE_OFFSETS.map((offset) => py + offset)) {
    const spineY = Math.min(Math.max(y, top + radius), top + height - radius)
    for (const x of SAMPLE_OFFSETS.map((offset) => px + offset)) {
      if ((x - left - radius) ** 2 + (y - spineY) ** 2 <= radius ** 2) hits++
    }
  }
  return hits / SAMPLE_OFFSETS.length ** 2
}

/** Lays a colour over one pixel of a bitmap that is not premultiplied yet. */
function blend(pixels: Uint8Array, x: number, y: number, { r, g, b }: Colour, alpha: number): void {
  if (alpha <= 0 || Math.min(x, y) < 0 || Math.max(x, y) >= TRAY_BARS_SIZE) return
  const at = (y * TRAY_BARS_SIZE + x) * 4
  const [oldBlue = 0, oldGreen = 0, oldRed = 0, oldAlpha = 0] = pixels.subarray(at, at + 4)
  const over = Math.min(1, alpha)
  const under = (oldAlpha / 255) * (1 - over)
  const mix = (fresh: number, old: number) => Math.round((fresh * over + old * under) / (over + under))
  pixels.set([mix(b, oldBlue), mix(g, oldGreen), mix(r, oldRed), Math.round((over + under) * 255)], at)
}

function premultiply(pixels: Uint8Array): void {
  for (let at = 0; at < pixels.length; at += 4) {
    const alpha = pixels[at + 3] ?? 0
    pixels.set(
      pixels.subarray(at, at + 3).map((byte) => Math.round((byte * alpha) / 255)),
      at,
    )
  }
}
