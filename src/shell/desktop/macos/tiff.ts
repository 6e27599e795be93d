/*
 * Lays out an uncompressed TIFF in one buffer: the header, a directory of fields, the depths of
 * the four channels, and the pixels as a single strip. The directory points forward to the last
 * two, so their positions are worked out before anything is written.
 */
import type { Bitmap } from '../../api'

const [SHORT, LONG] = [3, 4]
const HEADER_BYTES = 8
const FIELD_BYTES = 12
const RGB = 2
const PREMULTIPLIED_ALPHA = 1

/** macOS reads pictures of this kind with their transparency, and they need no compression. */
export function toTiff({ width, height, pixels }: Bitmap): Buffer {
  const fields: [tag: number, type: number, count: number, value: number][] = [
    [256, LONG, 1, width],
    [257, LONG, 1, height],
    [258, SHORT, 4, 0], // Bits of each channel: the value is where they stand.
    [259, SHORT, 1, 1],
    [262, SHORT, 1, RGB],
    [273, LONG, 1, 0], // Where the pixels are.
    [277, SHORT, 1, 4],
    [278, LONG, 1, height],
    [279, LONG, 1, pixels.length],
    [338, SHORT, 1, PREMULTIPLIED_ALPHA],
  ]
  // The 2 bytes hold the number of fields. The last 4 stay zero, which says that no other
  // directory follows. With ten fields this gives 8 + 2 + 120 + 4 = 134, and the pixels start at
  // 142.
  const bitsAt = HEADER_BYTES + 2 + fields.length * FIELD_BYTES + 4
  const pixelsAt = bitsAt + 8
  const file = Buffer.alloc(pixelsAt + pixels.length)
  file.write('II*\0', 'latin1')
  file.writeUInt32LE(HEADER_BYTES, 4)
  file.writeUInt16LE(fields.length, HEADER_BYTES)
  for (const [index, [tag, type, count, value]] of fields.entries()) {
    const at = HEADER_BYTES + 2 + index * FIELD_BYTES
    file.writeUInt16LE(tag, at)
    file.writeUInt16LE(type, at + 2)
    file.writeUInt32LE(count, at + 4)
    // A SHORT belongs in the first two bytes of this slot. In little-endian order a small number
    // written as 32 bits puts it there.
    file.writeUInt32LE(tag === 258 ? bitsAt : tag === 273 ? pixelsAt : value, at + 8)
  }
  for (let channel = 0; channel < 4; channel++) file.writeUInt16LE(8, bitsAt + 2 * channel)
  for (let at = 0; at < pixels.length; at += 4) {
    // Swaps blue and red, as TIFF wants red first: 0, 64, 128, 128 becomes 128, 64, 0, 128.
    file.set([pixels[at + 2] ?? 0, pixels[at + 1] ?? 0, pixels[at] ?? 0, pixels[at + 3] ?? 0], pixelsAt + at)
  }
  return file
}
