/** Undoes a start. It is awaited at quit, under a time limit, while the database is still open. */
export type Stop = () => void | Promise<void>

/** What an area's `start…` returns when later areas need it, or when it has work for after start-up. */
export interface Service {
  /** Called once the main window has loaded. Probing, sweeping and resuming belong here, not in `start…`. */
  afterStartUp?(): void | Promise<void>
  stop?(): void | Promise<void>
}

let quitting = false

/** True once the quit can no longer be cancelled: windows then close for good, and nothing new starts. */
export function isQuitting(): boolean {
  return quitting
}

export function setQuitting(value: boolean): void {
  quitting = value
}

/** One stop for several subscriptions and timers. */
export function combineStops(...stops: (() => void)[]): () => void {
  return () => {
    for (const stop of stops.splice(0)) stop()
  }
}
