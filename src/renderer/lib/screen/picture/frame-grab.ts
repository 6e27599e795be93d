import { delay } from '@shared/time/delay'
import { type Milliseconds, SECOND } from '@shared/time/durations'

const FRAME_GRAB_TIMEOUT_MS: Milliseconds = 2 * SECOND
const RETRY_MS: Milliseconds = 100

/** Only some browsers have it, and only there do TypeScript's own types lack it. */
declare class MediaStreamTrackProcessor {
  constructor(options: { track: MediaStreamTrack })
  readonly readable: ReadableStream<VideoFrame>
}

export class FrameGrabTimeoutError extends Error {
  override name = 'FrameGrabTimeoutError'

  constructor(readonly timeoutMs: Milliseconds) {
    super(`No frame came within ${timeoutMs} ms`)
  }
}

class FrameGrabTrackEndedError extends Error {
  override name = 'FrameGrabTrackEndedError'
}

export class FrameGrabUnsupportedError extends Error {
  override name = 'FrameGrabUnsupportedError'
}

/** The track's current frame. The caller closes it. */
export async function grabTrackFrame(track: MediaStreamTrack, timeoutMs = FRAME_GRAB_TIMEOUT_MS): Promise<ImageBitmap> {
  if (typeof ImageCapture !== 'undefined') return withinTimeout(grabPatiently(track, timeoutMs), timeoutMs)
  if (typeof MediaStreamTrackProcessor === 'undefined') {
    throw new FrameGrabUnsupportedError('This browser cannot read single frames')
  }
  const copy = track.clone()
  const reader = new MediaStreamTrackProcessor({ track: copy }).readable.getReader()
  try {
    const { value: frame } = await withinTimeout(reader.read(), timeoutMs)
    if (!frame) throw new FrameGrabTrackEndedError('The track has ended')
    try {
      return await createImageBitmap(frame)
    } finally {
      frame.close()
    }
  } finally {
    reader.cancel().catch(() => {})
    copy.stop()
  }
}

/** The browser gives up after two seconds, without a reason. A busy computer's first frame may take longer. */
async function grabPatiently(track: MediaStreamTrack, timeoutMs: Milliseconds): Promise<ImageBitmap> {
  const end = performance.now() + timeoutMs
  for (;;) {
    try {
      return await new ImageCapture(track).grabFrame()
    } catch (error) {
      if (error) throw error
      if (track.readyState === 'ended') throw new FrameGrabTrackEndedError('The track has ended')
      if (performance.now() + RETRY_MS >= end) throw new FrameGrabTimeoutError(timeoutMs)
      await delay(RETRY_MS)
    }
  }
}

async function withinTimeout<Result>(work: Promise<Result>, timeoutMs: Milliseconds): Promise<Result> {
  const settled = new AbortController()
  const timeout = delay(timeoutMs, settled.signal).then(() => {
    throw new FrameGrabTimeoutError(timeoutMs)
  })
  // Ends with the work too, when nobody waits for it any more.
  timeout.catch(() => {})
  try {
    return await Promise.race([work, timeout])
  } finally {
    settled.abort()
  }
}
