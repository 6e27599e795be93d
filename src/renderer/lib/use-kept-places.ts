import { useState } from 'react'

/** The entries in the order they were first seen in. Those that `isKept` stay after the list no longer has them. */
export function useKeptPlaces<Item>(
  items: readonly Item[],
  keyOf: (item: Item) => string,
  isKept: (key: string) => boolean,
): Item[] {
  const [seen, setSeen] = useState<readonly Item[]>([])
  const current = new Map(items.map((item) => [keyOf(item), item]))
  const known = new Set(seen.map(keyOf))
  const next = [
    ...seen.filter((item) => current.has(keyOf(item)) || isKept(keyOf(item))),
    ...items.filter((item) => !known.has(keyOf(item))),
  ].map((item) => current.get(keyOf(item)) ?? item)
  if (next.length !== seen.length || next.some((item, index) => item !== seen[index])) setSeen(next)
  return next
}
