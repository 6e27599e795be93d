import { SECOND } from '@shared/time/durations'

/** Longer than a client waits before it repeats a request. */
const GRACE_MS = 15 * SECOND

interface Run {
  result: Promise<string>
  controller: AbortController
  callers: number
  graceTimer?: NodeJS.Timeout
}

/**
 * A model on a processor can take longer than a client waits for one request. So a repeated request joins the work of
 * the first one, and work is only stopped when nobody has come back for it.
 */
export class SharedRuns {
  readonly #runs = new Map<string, Run>()

  constructor(private readonly graceMs = GRACE_MS) {}

  /** `callerLeft` fires when the request's connection closes. */
  async join(key: string, callerLeft: AbortSignal, work: (signal: AbortSignal) => Promise<string>): Promise<string> {
    const run = this.#runs.get(key) ?? this.#start(key, work)
    clearTimeout(run.graceTimer)
    run.callers++
    const leave = () => {
      if (--run.callers === 0) run.graceTimer = setTimeout(() => this.#end(key, run), this.graceMs).unref()
    }
    if (callerLeft.aborted) leave()
    else callerLeft.addEventListener('abort', leave)
    try {
      return await run.result
    } finally {
      callerLeft.removeEventListener('abort', leave)
      if (!callerLeft.aborted) this.#end(key, run)
    }
  }

  #start(key: string, work: (signal: AbortSignal) => Promise<string>): Run {
    const controller = new AbortController()
    const run = { result: work(controller.signal), controller, callers: 0 }
    this.#runs.set(key, run)
    return run
  }

  #end(key: string, run: Run): void {
    if (this.#runs.get(key) === run) this.#runs.delete(key)
    run.controller.abort()
  }
}
