import { setImmediate } from 'node:timers/promises'

const SLICE_LENGTH = 200

/** `map` for the thousands of lines of a long transcript: between slices the event loop gets its turn. */
export async function mapInSlices<Item, Result>(
  items: readonly Item[],
  change: (item: Item) => Result,
): Promise<Result[]> {
  const results: Result[] = []
  for (const item of items) {
    if (results.push(change(item)) % SLICE_LENGTH === 0) await setImmediate()
  }
  return results
}
