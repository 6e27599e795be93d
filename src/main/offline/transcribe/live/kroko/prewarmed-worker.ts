/*
 * Keeps one worker with a loaded or loading model ready, so that a later start can take it over.
 * `load` fills the place or renews its expiry, `take` hands the worker on, and `drop` kills it.
 * All three empty the place through the same detaching step, which also stops the expiry timer.
 * The place is emptied before the worker is killed, so a late exit can't touch a successor.
 */
import { isDeepStrictEqual } from 'node:util'
import { createLogger } from '@node/log'
import type { KrokoModelPaths } from '@node/speech/kroko/protocol'
import { errorMessage } from '@shared/errors'
import type { Milliseconds } from '@shared/time/durations'
import { type LoadingWorker, type LoadOptions, loadWorker } from './load-worker'

const log = createLogger('kroko')

interface Held extends LoadingWorker {
  modelPaths: KrokoModelPaths
  timer?: NodeJS.Timeout
}

/** Holds at most one worker that was started ahead of Start. */
export class PrewarmedWorker {
  #held: Held | null = null

  constructor(private readonly options: LoadOptions) {}

  /** Returns whether the model is loaded and was not dropped meanwhile. For the held model it only renews the expiry. */
  async load(modelPaths: KrokoModelPaths, ttlMs: Milliseconds): Promise<boolean> {
    if (!this.#holds(modelPaths)) this.drop('another model')
    const held = this.#held ?? this.#hold(modelPaths)
    clearTimeout(held.timer)
    // The clock starts with the call and not when the model is ready, so a short time can end a
    // worker that is still loading. `unref` keeps the timer from holding the application open.
    held.timer = setTimeout(() => this.drop('expired'), ttlMs).unref()
    try {
      await held.loaded
      // False when the worker was dropped during the wait. One that `take` handed on meanwhile
      // still runs, and so counts as loaded.
      return held.worker.isRunning
    } catch (error) {
      log.warn(`the prewarm did not load: ${errorMessage(error)}`)
      return false
    }
  }

  drop(reason: string): void {
    const held = this.#detach()
    if (!held) return
    // Not awaited: the place is free at once, and the process ends in its own time.
    void held.worker.kill()
    log.info(`prewarmed model dropped (${reason})`)
  }

  /** The worker may still be loading. */
  take(modelPaths: KrokoModelPaths): LoadingWorker | null {
    if (!this.#holds(modelPaths)) this.drop('start used another model')
    return this.#detach()
  }

  #holds(modelPaths: KrokoModelPaths): boolean {
    // Compares the paths by content, so an equal object made elsewhere matches. With nothing held
    // the left side is undefined, which equals no set of paths.
    return isDeepStrictEqual(this.#held?.modelPaths, modelPaths)
  }

  #hold(modelPaths: KrokoModelPaths): Held {
    const held = { ...loadWorker(modelPaths, this.options), modelPaths }
    held.worker.on('exit', () => {
      // True only for a worker that ended by itself while held. One that was dropped or taken is
      // no longer in the field, and its exit is ignored here.
      if (this.#held === held) this.drop('worker exited')
    })
    this.#held = held
    return held
  }

  #detach(): Held | null {
    const held = this.#held
    this.#held = null
    // Without this the expiry would still fire after a `take` and drop whatever worker is held by
    // then.
    clearTimeout(held?.timer)
    return held
  }
}
