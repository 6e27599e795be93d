import { Emitter } from '@shared/events'
import { SECOND } from '@shared/time/durations'

export const LLM_GPU_WAIT_TIMEOUT_MS = 2 * SECOND

/** Counts the live speech decodes on the graphics card, so that the language model can stay out of their way. */
export class GpuArbiter extends Emitter<{ 'live-decode-demand': [isActive: boolean] }> {
  #activeDecodes = 0

  /** Returns the function that ends this decode. Only its first call counts. */
  beginLiveDecode(): () => void {
    if (++this.#activeDecodes === 1) this.emit('live-decode-demand', true)
    let isReleased = false
    return () => {
      if (isReleased) return
      isReleased = true
      if (--this.#activeDecodes === 0) this.emit('live-decode-demand', false)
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
      const unsubscribe = this.on('live-decode-demand', (isActive) => {
        if (!isActive) settle('idle')
      })
    })
  }

  isLiveDecodeDemandActive(): boolean {
    return this.#activeDecodes > 0
  }
}
