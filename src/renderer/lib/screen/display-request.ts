import { desktop } from '@renderer/lib/desktop'

/**
 * The picture of a screen or window that the person picked before. It has no sound: that comes from
 * `acquireSystemAudio`. Rejects with `NotAllowedError` when the request is refused.
 */
export async function requestDisplay(sourceId: string, constraints: MediaTrackConstraints = {}): Promise<MediaStream> {
  await desktop.recorder.prepareCapture(sourceId)
  const stream = await navigator.mediaDevices.getDisplayMedia({ video: constraints, audio: false })
  if (stream.getVideoTracks().length === 0) throw new Error(`The capture of ${sourceId} has no picture`)
  return stream
}
