/** The items whose text holds every word of the query, whatever the case and the accents, in their own order. */
export function firstMatches<Item>(
  items: Iterable<Item>,
  textOf: (item: Item) => string,
  query: string,
  limit: number,
): Item[] {
  const words = fold(query).split(/\s+/)
  const matches: Item[] = []
  for (const item of items) {
    const text = fold(textOf(item))
    if (words.every((word) => text.includes(word)) && matches.push(item) === limit) break
  }
  return matches
}

function fold(text: string): string {
  return text
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
}
