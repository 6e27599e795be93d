import { setTimeout as sleep } from 'node:timers/promises'
import { errorMessage } from '@shared/errors'
import { overlapArea, type Rectangle } from '@shared/geometry'
import { SECOND } from '@shared/time/durations'
import { settlesWithin } from '@shared/time/time-limit'
import type { CaptureSource } from '../api'
import type { CaptureAnswer, CaptureSurface } from '../injected/protocol'
import { X11Desktop } from '../x11/desktop'
import { type CapturingWindow, pickScreen } from './picker'
import type { SystemWindows } from './sources'

/** A request that takes longer may wait for the person, in the browser's picker. */
const PICKING_TIMEOUT_MS = 2 * SECOND
/** Or the computer is busy, and the browser has not looked for the mark yet. */
const MARK_TIMEOUT_MS = 15 * SECOND
/** After that the browser's picker and bar, which have gone by then, are off the screen on a busy computer too. */
const DISAPPEARS_AFTER_MS = 100

/** Makes the browser give pages the sources that their handlers returned. */
export class CaptureGrants {
  #last = Promise.resolve()

  constructor(
    private readonly getDesktop: () => SystemWindows | null,
    /** In pixels. */
    private readonly getScreenArea: (source: CaptureSource) => Rectangle,
  ) {}

  /**
   * `capture` makes the page's request to the browser, or refuses it for null, and resolves when it has been answered.
   * With a label it resolves with false, and can be called again, when the page would get anything else.
   * Requests take turns: the browser picks what is marked, whoever asks.
   */
  grant(
    source: CaptureSource,
    window: CapturingWindow,
    capture: (surface: CaptureSurface | null, answer?: CaptureAnswer) => Promise<boolean>,
  ): Promise<void> {
    const [kind, number] = source.id.split(':')
    const surface = kind === 'window' ? 'window' : 'monitor'
    this.#last = this.#last.then(async () => {
      const desktop = this.getDesktop()
      const { x11 } = window
      try {
        const unmark = await desktop?.markForCapture?.(surface === 'window' ? Number(number) : null)
        const screen = surface === 'monitor' ? await this.#findScreen(source) : null
        // The browser opens its picker also when it picks by itself.
        const unfreeze = await x11?.freezePicture()
        // The picker lies inside the page's own window, the bar on the screen. Both come before the page's answer.
        const isFilmed = surface === 'monitor' || Number(number) === x11?.id
        const answer = isFilmed ? { delayMs: DISAPPEARS_AFTER_MS } : {}
        const pickIt = () => capture(surface, { ...answer, label: screen?.label })
        const isPicked = screen && x11 && pickScreen({ ...window, x11 }, screen, pickIt)
        const answered = Promise.resolve(isPicked).then((isDone) => isDone || capture(surface, answer))
        void desktop?.hideSharingBar?.(answered)
        const isInTime = await settlesWithin(answered, PICKING_TIMEOUT_MS)
        if (isInTime) await answered
        else unfreeze?.()
        if (unmark && (await settlesWithin(answered, MARK_TIMEOUT_MS))) await answered
        await unmark?.()
        if (!isInTime) return
        await sleep(DISAPPEARS_AFTER_MS)
        unfreeze?.()
      } catch (error) {
        console.warn(`[Shell] ${source.id} cannot be captured any more:`, errorMessage(error))
        await capture(null)
      }
    })
    return this.#last
  }

  /** Null for the only screen, and where the person chooses. */
  async #findScreen(source: CaptureSource): Promise<{ position: number; count: number; label: string } | null> {
    const desktop = this.getDesktop()
    const monitors = desktop instanceof X11Desktop ? await desktop.listMonitors() : []
    if (monitors.length < 2) return null
    const area = this.getScreenArea(source)
    // The person may have split a screen into monitors of which the browser's list of displays knows nothing.
    const position = monitors.findIndex((monitor) => overlapArea(monitor, area) > 0.9 * area.width * area.height)
    if (position < 0) return null
    return { position, count: monitors.length, label: `screen:${monitors[position]?.id}:0` }
  }
}
