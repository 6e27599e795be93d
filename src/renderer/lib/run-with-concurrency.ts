/** Works through a list, at most `limit` entries at once. A failed entry is in the result, and the others go on. */
export async function runWithConcurrency<Item, Result>(
  items: readonly Item[],
  limit: number,
  work: (item: Item) => Promise<Result>,
): Promise<PromiseSettledResult<Result>[]> {
  const results: PromiseSettledResult<Result>[] = []
  let next = 0
  async function runLane(): Promise<void> {
    while (next < items.length) {
      const index = next++
      const [result] = await Promise.allSettled([work(items[index] as Item)])
      results[index] = result
    }
  }
  await Promise.all(Array.from({ length: Math.min(Math.max(1, limit), items.length) }, runLane))
  return results
}
