import type { Bitmap } from '../../api'

const PIXELS_OFFSET = 10
const SIZE_OFFSET = 18
const DEPTH_OFFSET = 28

/** Reads an uncompressed BMP file of 24 or 32 bits a pixel. Throws for any other. */
export function parseBmp(file: Buffer): Bitmap {
  const width = file.readInt32LE(SIZE_OFFSET)
  // Its rows go upwards, unless the height is negative.
  const signedHeight = file.readInt32LE(SIZE_OFFSET + 4)
  const height = Math.abs(signedHeight)
  const pixelBytes = file.readUInt16LE(DEPTH_OFFSET) / 8
  if (pixelBytes !== 3 && pixelBytes !== 4) throw new Error(`A BMP of ${pixelBytes * 8} bits a pixel`)
  const rowBytes = Math.ceil((width * pixelBytes) / 4) * 4
  const pixels = Buffer.alloc(width * height * 4, 0xff)
  for (let y = 0; y < height; y++) {
    let from = file.readUInt32LE(PIXELS_OFFSET) + (signedHeight > 0 ? height - 1 - y : y) * rowBytes
    for (let to = y * width * 4; to < (y + 1) * width * 4; to += 4, from += pixelBytes) {
      file.copy(pixels, to, from, from + 3)
    }
  }
  return { width, height, scale: 1, pixels }
}
