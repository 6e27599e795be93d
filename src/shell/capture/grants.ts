import { settlesWithin } from '@node/waiting'
import { errorMessage } from '@shared/errors'
import { SECOND } from '@shared/time/durations'
import type { CaptureSource } from '../api'
import type { CaptureSurface } from '../injected/protocol'
import type { X11Desktop } from '../x11/desktop'

/** A request that takes longer waits for the person, in the browser's picker. */
const GRANT_TIMEOUT_MS = 5 * SECOND

/** Gets pages the sources that their handlers returned. */
export class CaptureGrants {
  #last = Promise.resolve()

  constructor(private readonly getDesktop: () => X11Desktop | null) {}

  /**
   * `capture` makes the page's request to the browser, or refuses it for null, and resolves when it has been answered.
   * Requests take turns: the browser picks what was prepared, whoever asks.
   */
  grant({ id }: CaptureSource, capture: (surface: CaptureSurface | null) => Promise<void>): Promise<void> {
    const [kind, number] = id.split(':')
    const surface = kind === 'window' ? 'window' : 'monitor'
    this.#last = this.#last.then(async () => {
      const preparing = this.getDesktop()?.prepareCapture(surface === 'window' ? Number(number) : null)
      try {
        const finish = await preparing
        await settlesWithin(GRANT_TIMEOUT_MS, capture(surface))
        await finish?.()
      } catch (error) {
        console.warn(`[Shell] ${id} cannot be captured any more:`, errorMessage(error))
        await capture(null)
      }
    })
    return this.#last
  }
}
