/** The letters and digits of a text, in lower case. It knows all scripts, so "予算" and "議題" stay different. */
export function fold(text: string): string {
  return text
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}]/gu, '')
}

/** Lower case without accents, for a search that should find "José" by "jose". */
export function foldAccents(text: string): string {
  return text
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
}

/** The words of a name without accents and punctuation: "Jean-Luc P." gives "jean luc p". All scripts are kept. */
export function foldWords(text: string): string {
  return foldAccents(text.normalize('NFKC'))
    .normalize('NFC')
    .replace(/[\s\p{Pd}_/]+/gu, ' ')
    .replace(/[^\p{L}\p{M}\p{N} ]/gu, '')
    .replace(/ {2,}/g, ' ')
    .trim()
}
