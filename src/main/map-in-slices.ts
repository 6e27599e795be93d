import { setImmediate } from 'node:timers/promises'

const SLICE_MS = 8

/** `map` for the thousands of lines of a long transcript: between slices the event loop gets its turn. */
export async function mapInSlices<Item, Result>(
  items: readonly Item[],
  change: (item: Item) => Result,
): Promise<Result[]> {
  const results: Result[] = []
  let sliceEnd = performance.now() + SLICE_MS
  for (const item of items) {
    results.push(change(item))
    if (performance.now() < sliceEnd) continue
    await setImmediate()
    sliceEnd = performance.now() + SLICE_MS
  }
  return results
}
