import type { Unsubscribe } from '@shared/events'
import type { CaptureSource, ScreenCaptureHandler, ScreenCaptureRequest } from '../api'

/** The handlers of one page. The latest one decides, and they may be taken away in any order. */
export class ScreenCaptureHandlers {
  readonly #entries = new Set<{ handler: ScreenCaptureHandler }>()

  add(handler: ScreenCaptureHandler): Unsubscribe {
    const entry = { handler }
    this.#entries.add(entry)
    return () => void this.#entries.delete(entry)
  }

  async decide(request: ScreenCaptureRequest): Promise<CaptureSource | null> {
    try {
      return (await [...this.#entries].at(-1)?.handler(request)) ?? null
    } catch (error) {
      console.error('[Shell] a screen-capture handler failed, so the request is refused:', error)
      return null
    }
  }
}
