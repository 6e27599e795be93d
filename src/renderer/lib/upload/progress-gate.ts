const PROGRESS_GATE_INTERVAL_MS = 250

interface ProgressGate {
  report(percent: number): void
  /** Publishes the value that is held back, if any. */
  flush(): void
  cancel(): void
}

/** Publishes whole percents: at most one for each interval, never the same twice in a row, and 100 at once. */
export function createProgressGate(publish: (percent: number) => void): ProgressGate {
  let last = { percent: Number.NaN, at: Number.NEGATIVE_INFINITY }
  let held: number | undefined
  let timer: ReturnType<typeof setTimeout> | undefined

  function cancel() {
    clearTimeout(timer)
    timer = undefined
    held = undefined
  }

  function flush() {
    const percent = held
    cancel()
    if (percent === undefined) return
    last = { percent, at: Date.now() }
    publish(percent)
  }

  function report(exact: number) {
    held = Math.round(exact)
    const waitMs = last.at + PROGRESS_GATE_INTERVAL_MS - Date.now()
    if (held === last.percent) cancel()
    else if (held >= 100 || waitMs <= 0) flush()
    else timer ??= setTimeout(flush, waitMs)
  }

  return { report, flush, cancel }
}
