import { desktop } from '@renderer/lib/desktop'
import type { RecordingOptions } from './recorder/types'

/** The browser sends no pictures of a screen on which nothing moves, and a recorder writes no sound without any. */
const LEAST_FRAME_RATE = 5

/**
 * The picture of a screen or window that the person picked before. It has no sound: that comes from
 * `acquireSystemAudio`. Rejects with `NotAllowedError` when the request is refused, and with `NotFoundError` when the
 * window or screen has gone.
 */
export async function requestDisplay(
  { sourceId, displayId }: Pick<RecordingOptions, 'sourceId' | 'displayId'>,
  constraints: MediaTrackConstraints = {},
): Promise<MediaStream> {
  const isThere = await desktop.recorder.prepareCapture(sourceId, displayId)
  if (!isThere) throw new DOMException(`${sourceId} has gone`, 'NotFoundError')
  const stream = await navigator.mediaDevices.getDisplayMedia({ video: constraints, audio: false })
  const [track] = stream.getVideoTracks()
  if (!track) throw new Error(`The capture of ${sourceId} has no picture`)
  // The request itself may name no minimum.
  const frameRate = { ...Object(constraints.frameRate), min: LEAST_FRAME_RATE }
  await track.applyConstraints({ ...constraints, frameRate }).catch((error) => {
    console.warn('[ScreenRecorder] a still screen may send no pictures:', error)
  })
  return stream
}
