import { createLogger } from '@node/log'
import type { Bitmap, ShellTray } from '@shell/api'
import { TRAY_BAR_FRAMES, trayBarsBitmap } from './icon'

const log = createLogger('Main')

export const TRAY_BARS_FRAME_MS = 300

/** The bars that move in the tray while something records. After one failed frame they stay still for good. */
export class MovingBars {
  #timer: NodeJS.Timeout | null = null
  #frame = 0
  /** Each is drawn once: a recording may run for hours. */
  readonly #images: Bitmap[] = []
  #isBroken = false

  constructor(
    private readonly tray: ShellTray,
    private readonly onBroken: () => void,
  ) {}

  /** Returns whether the bars now run. */
  sync(isWanted: boolean): boolean {
    if (!isWanted || this.#isBroken) {
      this.stop()
    } else if (!this.#timer) {
      this.#frame = 0
      this.#timer = setInterval(() => this.#paint(), TRAY_BARS_FRAME_MS).unref()
      this.#paint()
    }
    return this.#timer !== null
  }

  stop(): void {
    if (this.#timer) clearInterval(this.#timer)
    this.#timer = null
  }

  #paint(): void {
    try {
      const image = this.#images[this.#frame] ?? trayBarsBitmap(this.#frame)
      this.#images[this.#frame] = image
      this.tray.setImage(image)
      this.#frame = (this.#frame + 1) % TRAY_BAR_FRAMES.length
    } catch (error) {
      log.warn('tray bars frame failed (non-fatal):', error)
      this.#isBroken = true
      this.stop()
      this.onBroken()
    }
  }
}
