import type { Signal } from './protocol'

/** Holds each `getDisplayMedia` back until `mayCapture` has resolved. A refusal looks like the person's own. */
export function guardScreenCapture(mayCapture: () => Promise<boolean>): void {
  if (!isSecureContext) return
  const { getDisplayMedia } = MediaDevices.prototype
  MediaDevices.prototype.getDisplayMedia = async function (options) {
    if (!(await mayCapture())) throw new DOMException('Permission denied', 'NotAllowedError')
    return getDisplayMedia.call(this, options)
  }
}

/** The requests that wait for the main process. */
export class ScreenCaptureRequests {
  readonly #waiting = new Map<number, (isAllowed: boolean) => void>()

  constructor(private readonly signal: Signal) {}

  ask(): Promise<boolean> {
    // Not counted, or a late answer to the document before a reload would fit a request of this one.
    const requestId = Math.random()
    this.signal({ kind: 'screen-capture', requestId })
    return new Promise((resolve) => this.#waiting.set(requestId, resolve))
  }

  answer(requestId: number, isAllowed: boolean): void {
    this.#waiting.get(requestId)?.(isAllowed)
    this.#waiting.delete(requestId)
  }
}
