/** Scripts that are written without spaces between words, so that a word can begin anywhere. */
export const UNSPACED = '\\p{scx=Han}\\p{scx=Hira}\\p{scx=Kana}\\p{scx=Thai}\\p{scx=Lao}\\p{scx=Khmr}\\p{scx=Mymr}'

const ALL_UNSPACED = new RegExp(`[${UNSPACED}]`, 'gu')

/**
 * For an index of words: there, each of their characters is one, and a word a phrase. The index itself keeps Russian "ё",
 * for which most people type "е".
 */
export function spaceOut(text: string): string {
  return text.replace(ALL_UNSPACED, ' $& ').replaceAll('ё', 'е').replaceAll('Ё', 'Е')
}

let segmenter: Intl.Segmenter | undefined

/** Splits a text of any script, by a dictionary so large that loading it would hold up each start. */
export function segmentWords(text: string): Intl.Segments {
  segmenter ??= new Intl.Segmenter(undefined, { granularity: 'word' })
  return segmenter.segment(text)
}
