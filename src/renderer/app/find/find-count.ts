export interface FindCount {
  current: number
  total: number
}

/**
 * The bar's own field holds the text too, so it is one of the page's matches and is taken out of the count.
 * `boxOrdinal` is its place among them; the bar comes last in the document, so that is the default.
 */
export function findCountFor(
  result: { matches: number; activeMatchOrdinal: number },
  boxOrdinal: number | null,
): FindCount {
  const total = Math.max(0, result.matches - 1)
  if (total === 0) return { current: 0, total }
  const isAfterBox = result.activeMatchOrdinal > (boxOrdinal ?? result.matches)
  const active = result.activeMatchOrdinal - (isAfterBox ? 1 : 0)
  return { current: Math.min(Math.max(active, 1), total), total }
}
