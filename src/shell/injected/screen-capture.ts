import type { CaptureSurface, Signal } from './protocol'

type Capture = (surface: CaptureSurface) => Promise<MediaStream>

/** Hands each `getDisplayMedia` to `request`, which makes it as soon as it knows what the page may get. */
export function guardScreenCapture(request: (capture: Capture) => Promise<MediaStream>): void {
  if (!isSecureContext) return
  const { getDisplayMedia } = MediaDevices.prototype
  MediaDevices.prototype.getDisplayMedia = function (options) {
    return request((displaySurface) => {
      const video = { ...Object(options?.video), displaySurface }
      const monitorTypeSurfaces = displaySurface === 'monitor' ? 'include' : 'exclude'
      return getDisplayMedia.call(this, Object.assign({ ...options, video }, { monitorTypeSurfaces }))
    })
  }
}

/** Looks like the person's own refusal. */
export function refuseScreenCapture(): Promise<never> {
  return Promise.reject(new DOMException('Permission denied', 'NotAllowedError'))
}

/** The requests that wait for the main process. */
export class ScreenCaptureRequests {
  readonly #waiting = new Map<number, (surface: CaptureSurface | null) => Promise<unknown>>()

  constructor(private readonly signal: Signal) {}

  add(capture: Capture): Promise<MediaStream> {
    // Not counted, or a late answer to the document before a reload would fit a request of this one.
    const requestId = Math.random()
    this.signal({ kind: 'screen-capture', requestId })
    return new Promise((resolve) => {
      this.#waiting.set(requestId, (surface) => {
        const stream = surface ? capture(surface) : refuseScreenCapture()
        resolve(stream)
        return stream.then(
          () => {},
          () => {},
        )
      })
    })
  }

  answer(requestId: number, surface: CaptureSurface | null): Promise<unknown> | undefined {
    const answer = this.#waiting.get(requestId)
    this.#waiting.delete(requestId)
    return answer?.(surface)
  }
}
