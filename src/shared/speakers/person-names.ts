import { foldWords } from '../text/fold'

/** "Priya N." is short for "Priya Nair". */
export function isShortFormOf(short: string, full: string): boolean {
  const [first, initial, ...more] = foldWords(short).split(' ')
  const names = foldWords(full).split(' ')
  const last = names.length > 1 ? [...(names.at(-1) ?? '')] : []
  return more.length === 0 && initial !== undefined && first === names[0] && last.length > 1 && last[0] === initial
}

/** "Nair, Priya" gives "Priya Nair". Null for a name in its usual order. */
export function turnedRound(name: string): string | null {
  const [last, first, ...more] = name.split(',').map((part) => part.trim())
  return last && first && more.length === 0 ? `${first} ${last}` : null
}
