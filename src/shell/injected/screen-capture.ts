import type { CaptureSurface, PageCommand, Signal } from './protocol'

type Capture = (surface: CaptureSurface) => Promise<MediaStream>

/** Hands each `getDisplayMedia` to `request`, which makes it as soon as it knows what the page may get. */
export function guardScreenCapture(request: (capture: Capture, hasSound: boolean) => Promise<MediaStream>): void {
  if (!isSecureContext) return
  const { getDisplayMedia } = MediaDevices.prototype
  MediaDevices.prototype.getDisplayMedia = function (options) {
    return request((displaySurface) => {
      const video = { ...Object(options?.video), displaySurface }
      const monitorTypeSurfaces = displaySurface === 'monitor' ? 'include' : 'exclude'
      return getDisplayMedia.call(this, Object.assign({ ...options, video }, { monitorTypeSurfaces }))
    }, Boolean(options?.audio))
  }
}

/** Looks like the person's own refusal. */
export function refuseScreenCapture(): Promise<never> {
  return Promise.reject(new DOMException('Permission denied', 'NotAllowedError'))
}

/** The requests that wait for the main process. */
export class ScreenCaptureRequests {
  readonly #waiting = new Map<number, { capture: Capture; resolve(stream: Promise<MediaStream>): void }>()

  constructor(private readonly signal: Signal) {}

  add(capture: Capture, hasSound: boolean): Promise<MediaStream> {
    // Not counted, or a late answer to the document before a reload would fit a request of this one.
    const requestId = Math.random()
    this.signal({ kind: 'screen-capture', requestId, hasSound })
    return new Promise((resolve) => this.#waiting.set(requestId, { capture, resolve }))
  }

  /** Resolves with false for a request that still waits. */
  async answer({
    requestId,
    surface,
    label,
    delayMs = 0,
  }: Extract<PageCommand, { kind: 'answer-screen-capture' }>): Promise<boolean> {
    const request = this.#waiting.get(requestId)
    if (!request) return true
    const stream = surface ? request.capture(surface) : refuseScreenCapture()
    const tracks = await stream.then(
      (captured) => captured.getTracks(),
      () => [],
    )
    if (label && !tracks.some((track) => track.label === label)) {
      for (const track of tracks) track.stop()
      return false
    }
    this.#waiting.delete(requestId)
    setTimeout(() => request.resolve(stream), delayMs)
    return true
  }
}
