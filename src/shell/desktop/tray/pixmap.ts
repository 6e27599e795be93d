/*
 * Converts premultiplied blue, green, red and alpha bytes into the order and form that tray icons
 * need.
 */
import type { Bitmap } from '../../api'

/** Alpha, red, green and blue for each pixel, not premultiplied. */
export type Pixmap = [width: number, height: number, bytes: Buffer]

export function toPixmap({ width, height, pixels }: Bitmap): Pixmap {
  const bytes = Buffer.alloc(pixels.length)
  for (let at = 0; at < pixels.length; at += 4) {
    const [blue = 0, green = 0, red = 0, alpha = 0] = pixels.subarray(at, at + 4)
    if (alpha === 0) continue
    // With alpha 128, a byte of 64 becomes 128: 64 × 255 / 128 is 127.5, rounded up.
    const colours = [red, green, blue].map((byte) => Math.min(255, Math.round((byte * 255) / alpha)))
    bytes.set([alpha, ...colours], at)
  }
  return [width, height, bytes]
}
