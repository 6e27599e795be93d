import { SECOND } from '@shared/time/durations'

export interface SoftwareCanvas {
  stream: MediaStream
  /** Leaves the display's own tracks alone. */
  close(): void
}

/** Draws a display onto a canvas and captures that, for computers whose own encoder writes black pictures. */
export async function openSoftwareCanvas(display: MediaStream, frameRate: number): Promise<SoftwareCanvas> {
  const video = Object.assign(document.createElement('video'), { muted: true })
  video.srcObject = display
  await video.play()
  const canvas = document.createElement('canvas')
  canvas.width = video.videoWidth
  canvas.height = video.videoHeight
  const context = canvas.getContext('2d', { alpha: false })
  // Each frame is pushed by hand, since a browser may skip a canvas that is not on the page.
  const stream = canvas.captureStream(0)
  const [track] = stream.getVideoTracks() as CanvasCaptureMediaStreamTrack[]

  function draw(): void {
    context?.drawImage(video, 0, 0, canvas.width, canvas.height)
    track?.requestFrame()
  }

  // A timer, because animation frames stop while the window is hidden.
  const timer = setInterval(draw, SECOND / frameRate)
  draw()
  return {
    stream,
    close() {
      clearInterval(timer)
      track?.stop()
      video.pause()
      video.srcObject = null
    },
  }
}
