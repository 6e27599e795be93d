import { grabTrackFrame } from './frame-grab'
import { isSentinelFrame } from './luma'

export interface Still {
  /** A PNG. */
  dataUrl: string
  width: number
  height: number
}

export async function takeStill(track: MediaStreamTrack): Promise<Still> {
  const frame = await grabTrackFrame(track)
  const { width, height } = frame
  const canvas = new OffscreenCanvas(width, height)
  canvas.getContext('bitmaprenderer')?.transferFromImageBitmap(frame)
  return { dataUrl: await readAsDataUrl(await canvas.convertToBlob({ type: 'image/png' })), width, height }
}

/** RGBA pixels of the track's current frame, scaled to the given size. */
export async function readFramePixels(track: MediaStreamTrack, size: { width: number; height: number }) {
  const frame = await grabTrackFrame(track)
  try {
    const context = new OffscreenCanvas(size.width, size.height).getContext('2d', { willReadFrequently: true })
    if (!context) throw new Error('This browser cannot read pixels')
    context.drawImage(frame, 0, 0, size.width, size.height)
    const pixels = context.getImageData(0, 0, size.width, size.height).data
    if (isSentinelFrame(pixels)) throw new Error('The browser could not read this frame')
    return pixels
  } finally {
    frame.close()
  }
}

function readAsDataUrl(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(blob)
  })
}
