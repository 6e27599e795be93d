/*
 * Turns the current picture of a video track into a PNG data URL or into raw RGBA bytes. Both ways
 * get the frame from grabTrackFrame: the still hands it on at full size, while the pixel reader
 * draws it scaled onto a 2D canvas and refuses a sentinel frame.
 */
import { readAsDataUrl } from '@renderer/lib/data-url'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import { grabTrackFrame } from './frame-grab'
import { isSentinelFrame } from './luma'

interface Size {
  width: number
  height: number
}

export interface Still extends Size {
  /** A PNG. */
  dataUrl: string
}

/** Somebody has asked for it: on a busy computer it comes late rather than not at all. */
const STILL_TIMEOUT_MS: Milliseconds = 10 * SECOND

export async function takeStill(track: MediaStreamTrack): Promise<Still> {
  const frame = await grabTrackFrame(track, STILL_TIMEOUT_MS)
  // Read before the transfer, because a bitmap that has been transferred reports a width and
  // height of 0.
  const { width, height } = frame
  const canvas = new OffscreenCanvas(width, height)
  canvas.getContext('bitmaprenderer')?.transferFromImageBitmap(frame)
  return { dataUrl: await readAsDataUrl(await canvas.convertToBlob({ type: 'image/png' })), width, height }
}

/** The track's current frame, scaled. */
export async function readFramePixels(track: MediaStreamTrack, size: Size): Promise<Uint8ClampedArray> {
  const frame = await grabTrackFrame(track)
  try {
    const pixels = readPixels(frame, size)
    if (isSentinelFrame(pixels)) throw new Error('The browser could not read this frame')
    return pixels
  } finally {
    // Drawing leaves the frame in our hands, unlike the transfer in takeStill, so it is released
    // here even when reading throws.
    frame.close()
  }
}

/** In RGBA. */
export function readPixels(picture: CanvasImageSource, { width, height }: Size): Uint8ClampedArray {
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error('This browser cannot read pixels')
  context.drawImage(picture, 0, 0, width, height)
  // Four bytes a pixel, row by row: a size of 2 × 3 gives 24 bytes.
  return context.getImageData(0, 0, width, height).data
}
