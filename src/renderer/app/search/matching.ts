import { foldAccents } from '@shared/text/fold'

/** The items whose text holds every word of the query, whatever the case and the accents, in their own order. */
export function firstMatches<Item>(
  items: Iterable<Item>,
  textOf: (item: Item) => string,
  query: string,
  limit: number,
): Item[] {
  const words = foldAccents(query).split(/\s+/)
  const matches: Item[] = []
  for (const item of items) {
    const text = foldAccents(textOf(item))
    if (words.every((word) => text.includes(word)) && matches.push(item) === limit) break
  }
  return matches
}
