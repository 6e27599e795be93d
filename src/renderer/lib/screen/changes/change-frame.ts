/*
 * Reads one frame of a video track as a 64 by 36 picture with a single brightness value per pixel,
 * the form that the tile comparison works on.
 */
import type { ChangeFrame } from '@shared/recordings/screen-session'
import { lumaOf } from '../picture/luma'
import { readFramePixels } from '../picture/still'

const CHANGE_FRAME_HEIGHT = 36
const CHANGE_FRAME_WIDTH = 64

/** Small and grey, for the automatic screenshots. */
export async function readChangeFrame(track: MediaStreamTrack): Promise<ChangeFrame> {
  const size = { width: CHANGE_FRAME_WIDTH, height: CHANGE_FRAME_HEIGHT }
  const rgba = await readFramePixels(track, size)
  // Four values per pixel become one.
  const data = Uint8Array.from({ length: rgba.length / 4 }, (_, pixel) => Math.round(lumaOf(rgba, pixel * 4)))
  return { data, ...size }
}
