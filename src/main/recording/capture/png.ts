/*
 * Packs raw bitmaps as PNG files and turns PNG files into data URLs. Encoding lays the pixels out
 * in rows, deflates them as one stream and wraps the result in the three chunks that a plain PNG
 * needs.
 */
import { promisify } from 'node:util'
import { crc32, deflate } from 'node:zlib'
import type { Bitmap } from '@shell/api'

const SIGNATURE = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])
const EIGHT_BIT_RGB = [8, 2, 0, 0, 0]
const FASTEST = 1

export function pngDataUrl(png: Buffer): string {
  return `data:image/png;base64,${png.toString('base64')}`
}

/** As pages get it. Its size is zero by zero when the header is cut short. */
export function pngPicture(png: Buffer): { dataUrl: string; width: number; height: number } {
  // The signature takes 8 bytes, the length and type of the first chunk 8 more. So the width
  // starts at byte 16, the height at 20, and both are complete with 24 bytes.
  const [width, height] = png.length < 24 ? [0, 0] : [png.readUInt32BE(16), png.readUInt32BE(20)]
  return { dataUrl: pngDataUrl(png), width, height }
}

/** Without transparency. */
export async function encodePng({ width, height, pixels }: Bitmap): Promise<Buffer> {
  const rowLength = 1 + width * 3
  // Each row begins with its filter, which stays 0.
  const rows = Buffer.alloc(rowLength * height)
  for (let y = 0, from = 0; y < height; y++) {
    for (let to = y * rowLength + 1; to < (y + 1) * rowLength; to += 3, from += 4) {
      // The bitmap has four bytes a pixel, with blue first and red third. PNG wants red first, and
      // the fourth byte is left out.
      rows[to] = pixels[from + 2] ?? 0
      rows[to + 1] = pixels[from + 1] ?? 0
      rows[to + 2] = pixels[from] ?? 0
    }
  }
  const header = Buffer.from([0, 0, 0, 0, 0, 0, 0, 0, ...EIGHT_BIT_RGB])
  header.writeUInt32BE(width, 0)
  header.writeUInt32BE(height, 4)
  const data = await promisify<Buffer, object, Buffer>(deflate)(rows, { level: FASTEST })
  return Buffer.concat([SIGNATURE, chunk('IHDR', header), chunk('IDAT', data), chunk('IEND', Buffer.alloc(0))])
}

function chunk(type: string, data: Buffer): Buffer {
  const named = Buffer.concat([Buffer.from(type), data])
  const numbers = Buffer.alloc(8)
  numbers.writeUInt32BE(data.length, 0)
  // The checksum covers the type and the data but not the length, so those two are joined
  // beforehand.
  numbers.writeUInt32BE(crc32(named), 4)
  return Buffer.concat([numbers.subarray(0, 4), named, numbers.subarray(4)])
}
