import { setTimeout as sleep } from 'node:timers/promises'
import { settlesWithin } from '@node/waiting'
import { errorMessage } from '@shared/errors'
import { SECOND } from '@shared/time/durations'
import type { CaptureSource } from '../api'
import type { CaptureSurface } from '../injected/protocol'
import type { X11Desktop } from '../x11/desktop'
import type { X11Window } from '../x11/window'

/** A request that takes longer waits for the person, in the browser's picker. */
const PICKING_TIMEOUT_MS = 2 * SECOND
/** Of the picker that has closed by itself. */
const FADE_OUT_MS = 300

/** Makes the browser give pages the sources that their handlers returned. */
export class CaptureGrants {
  #last = Promise.resolve()

  constructor(
    private readonly getDesktop: () => X11Desktop | null,
    private readonly hasOneScreen: () => boolean,
  ) {}

  /**
   * `capture` makes the page's request to the browser, or refuses it for null, and resolves when it has been answered.
   * Requests take turns: the browser picks what is marked, whoever asks.
   */
  grant(
    { id }: CaptureSource,
    pageWindow: X11Window | null,
    capture: (surface: CaptureSurface | null) => Promise<void>,
  ): Promise<void> {
    const [kind, number] = id.split(':')
    const surface = kind === 'window' ? 'window' : 'monitor'
    this.#last = this.#last.then(async () => {
      const desktop = this.getDesktop()
      const hasPicker = !desktop || (surface === 'monitor' && !this.hasOneScreen())
      try {
        const unmark = await desktop?.captureMarks.add(surface === 'window' ? Number(number) : null)
        // The browser opens its picker also when it picks by itself.
        const unfreeze = hasPicker ? null : await pageWindow?.freezePicture()
        const answered = capture(surface)
        void desktop?.hideSharingBar(answered)
        const isPicked = await settlesWithin(PICKING_TIMEOUT_MS, answered)
        await unmark?.()
        if (isPicked) await sleep(FADE_OUT_MS)
        unfreeze?.()
      } catch (error) {
        console.warn(`[Shell] ${id} cannot be captured any more:`, errorMessage(error))
        await capture(null)
      }
    })
    return this.#last
  }
}
