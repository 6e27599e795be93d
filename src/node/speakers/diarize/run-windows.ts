import type { DiarizeProgress } from '@shared/speakers/progress'

/**
 * Runs up to `concurrency` windows at once and returns their results in order. After a failure no further window
 * starts, and the first error is thrown once the running ones have ended.
 */
export async function runWindows<Window, Result>(
  windows: readonly Window[],
  concurrency: number,
  run: (window: Window) => Promise<Result>,
  onProgress?: (progress: DiarizeProgress) => void,
): Promise<Result[]> {
  const results: Result[] = []
  const errors: unknown[] = []
  const waiting = [...windows.entries()]
  const running = new Set<Promise<void>>()
  let done = 0

  function start(index: number, window: Window): void {
    const settled: Promise<void> = run(window)
      .then((result) => {
        results[index] = result
        done += 1
      })
      .catch((error: unknown) => void errors.push(error))
      .finally(() => running.delete(settled))
    running.add(settled)
  }

  for (;;) {
    if (errors.length === 0) for (const entry of waiting.splice(0, concurrency - running.size)) start(...entry)
    onProgress?.({ done, total: windows.length, running: running.size })
    if (running.size === 0) break
    await Promise.race(running)
  }
  if (errors.length > 0) throw errors[0]
  return results
}
