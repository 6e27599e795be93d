/** The forms in which a term and the words of a transcript are compared. */

const DOUBLED_RE = /(\p{L})\1+/gu

const SPOKEN_RULES: [RegExp, string][] = [
  [/\p{M}|gh/gu, ''],
  [/ph/g, 'f'],
  [/ck/g, 'k'],
  [/c(?=[eiy])/g, 's'],
  [/[cq]/g, 'k'],
  [/x/g, 'ks'],
  [/z/g, 's'],
  [/y/g, 'i'],
  [/w(?![aeiou])/g, ''],
  [DOUBLED_RE, '$1'],
  [/(?<=[aeiou])r(?![aeiou])/g, ''],
  [DOUBLED_RE, '$1'],
]

/** Speech recognition confuses a voiced consonant with its voiceless partner. */
const VOICELESS: Record<string, string> = { b: 'p', d: 't', g: 'k', v: 'f' }

/** A word is a run of letters and digits. Marks count as letters, or Hindi and Thai words would fall apart. */
export const WORD_RE = /[\p{L}\p{M}\p{N}]+/gu

export function wordsOf(text: string): string[] {
  return text.match(WORD_RE) ?? []
}

export function letters(text: string): string {
  return wordsOf(text).join('').toLowerCase()
}

/** The first sound and the consonants after it, so that "superbase" and "supabase" share a key. */
export function vocabularySoundKey(norm: string): string {
  return spoken(norm)
    .replace(/(?!^)[aeiouh]/g, '')
    .replace(/[bdgv]/g, (voiced) => VOICELESS[voiced] ?? voiced)
}

export function editDistance(a: string, b: string): number {
  let above = Array.from({ length: b.length + 1 }, (_, column) => column)
  for (let row = 0; row < a.length; row++) {
    const current = [row + 1]
    for (let column = 0; column < b.length; column++) {
      const replace = (above[column] ?? 0) + (a[row] === b[column] ? 0 : 1)
      current.push(Math.min(replace, (above[column + 1] ?? 0) + 1, (current[column] ?? 0) + 1))
    }
    above = current
  }
  return above[b.length] ?? 0
}

function spoken(norm: string): string {
  return SPOKEN_RULES.reduce((text, [pattern, sound]) => text.replace(pattern, sound), norm.normalize('NFD'))
}
