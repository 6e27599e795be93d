import { createLogger } from '@node/log'
import type { Unsubscribe } from '@shared/events'
import { SECOND } from '@shared/time/durations'

const log = createLogger('gpu-arbiter')

export const LLM_GPU_WAIT_TIMEOUT_MS = 2 * SECOND

/** Counts the live speech decodes on the graphics card, so that the language model can stay out of their way. */
export class GpuArbiter {
  #activeDecodes = 0
  readonly #listeners = new Set<(isActive: boolean) => void>()

  /** Returns the function that ends this decode. Only its first call counts. */
  beginLiveDecode(): () => void {
    if (++this.#activeDecodes === 1) this.#notify(true)
    let isReleased = false
    return () => {
      if (isReleased) return
      isReleased = true
      if (--this.#activeDecodes === 0) this.#notify(false)
    }
  }

  /** The caller generates after either result. */
  async awaitGpuIdleForLlm(): Promise<'idle' | 'timed-out'> {
    if (!this.isLiveDecodeDemandActive()) return 'idle'
    return new Promise((resolve) => {
      const settle = (result: 'idle' | 'timed-out') => {
        clearTimeout(timer)
        unsubscribe()
        resolve(result)
      }
      const timer = setTimeout(settle, LLM_GPU_WAIT_TIMEOUT_MS, 'timed-out')
      const unsubscribe = this.onLiveDecodeDemandChange((isActive) => {
        if (!isActive) settle('idle')
      })
    })
  }

  isLiveDecodeDemandActive(): boolean {
    return this.#activeDecodes > 0
  }

  onLiveDecodeDemandChange(listener: (isActive: boolean) => void): Unsubscribe {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  #notify(isActive: boolean): void {
    for (const listener of [...this.#listeners]) {
      try {
        listener(isActive)
      } catch (error) {
        log.warn('demand listener threw:', error)
      }
    }
  }
}
