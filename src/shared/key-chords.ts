export interface KeyChord {
  /** As `KeyboardEvent.key`; letters in either case. */
  key: string
  /** As `KeyboardEvent.code`: the key at this place counts too, whatever the layout writes with it. */
  code?: string
  control?: boolean
  meta?: boolean
  alt?: boolean
  shift?: boolean
}

/** A modifier that a chord does not name must be up. */
export function isSameChord(a: KeyChord, b: KeyChord): boolean {
  return (
    (a.key.toLowerCase() === b.key.toLowerCase() || (a.code !== undefined && a.code === b.code)) &&
    !a.control === !b.control &&
    !a.meta === !b.meta &&
    !a.alt === !b.alt &&
    !a.shift === !b.shift
  )
}
