/*
 * Turns a picture's data URL into a small JPEG data URL by loading it, working out a size and
 * drawing it on a canvas. It rejects when the picture does not load in time, so callers need a
 * fallback.
 */
import { type Milliseconds, SECOND } from '@shared/time/durations'

const THUMB_WIDTH = 320
const THUMB_TIMEOUT_MS: Milliseconds = 5 * SECOND
const JPEG_QUALITY = 0.75

/** A small JPEG of the picture, never larger than it. */
export async function makeThumbnail(dataUrl: string): Promise<string> {
  const image = await loadPicture(dataUrl)
  const { width, height } = thumbnailSize(image.naturalWidth, image.naturalHeight, THUMB_WIDTH)
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const context = canvas.getContext('2d')
  if (!context) throw new Error('no 2d context')
  context.drawImage(image, 0, 0, width, height)
  return canvas.toDataURL('image/jpeg', JPEG_QUALITY)
}

/** Some pictures do not tell their size. */
export function thumbnailSize(naturalWidth: number, naturalHeight: number, maxWidth: number) {
  const width = naturalWidth || maxWidth
  const height = naturalHeight || (maxWidth * 9) / 16
  // Capped at 1 so small pictures are not enlarged. With a limit of 320, 1920×1080 gives 320×180,
  // and 4000×2 gives 320×1, because the height would otherwise round to 0 and leave an empty
  // canvas.
  const scale = Math.min(1, maxWidth / width)
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) }
}

function loadPicture(src: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = new Image()
    const timer = setTimeout(() => reject(new Error('thumbnail timed out')), THUMB_TIMEOUT_MS)
    // Clears the timer on either outcome, so none is left running after the picture has settled.
    const settle = (action: () => void) => () => {
      clearTimeout(timer)
      action()
    }
    image.onload = settle(() => resolve(image))
    image.onerror = settle(() => reject(new Error('thumbnail image did not load')))
    image.src = src
  })
}
