/** Counts and compares text in units: words, and single characters of the scripts that are written without spaces. */

const CJK = String.raw`\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}`
const CJK_CHARACTER = new RegExp(`[${CJK}]`, 'u')
const UNIT = new RegExp(String.raw`[${CJK}]|(?:(?![${CJK}])[\p{L}\p{M}\p{N}'’])+`, 'gu')

export interface TextUnit {
  /** In lower case. */
  key: string
  start: number
  /** The index in the text after its last character. */
  end: number
}

export function units(text: string): TextUnit[] {
  return Array.from(text.matchAll(UNIT), ({ 0: unit, index }) => ({
    key: unit.toLowerCase(),
    start: index,
    end: index + unit.length,
  }))
}

export function isMostlyCjk(all: TextUnit[]): boolean {
  return all.filter(({ key }) => CJK_CHARACTER.test(key)).length > all.length / 2
}

/** How often the `length` units at `start` stand there back to back. */
export function countRepeats(all: TextUnit[], start: number, length: number): number {
  let end = start + length
  while (end < all.length && all[end]?.key === all[end - length]?.key) end++
  return Math.floor((end - start) / length)
}
