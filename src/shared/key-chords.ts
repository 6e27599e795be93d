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

/** With marks: some keys of Hindi write only a part of a letter. */
const OTHER_SCRIPT = /^(?![\p{Script=Latin}0-9])[\p{L}\p{M}\p{Nd}]+$/u

interface PressedKey {
  key: string
  code: string
  keyCode?: number
}

/** The key of a shortcut, as typed. A layout of another script has our letters and digits at their usual places. */
export function shortcutKey({ key, code, keyCode }: PressedKey): string {
  const usual = /^(?:Key|Digit)(\w)$/.exec(code)?.[1]?.toLowerCase()
  // Dvorak for the left hand has a semicolon there as well, and must not quit by it. Only Windows tells them apart.
  const isGreekQ = key === ';' && usual === 'q' && keyCode === 'Q'.charCodeAt(0)
  return usual && (isGreekQ || OTHER_SCRIPT.test(key)) ? usual : key
}
