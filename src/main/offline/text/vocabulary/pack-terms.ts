/*
 * Gathers the word runs of any number of texts and then tells which pack words are among them, by
 * spelling or by sound. The texts have to be added before packTermsHeard is asked, as the answer
 * covers just what was added so far. Without pack words, adding does nothing.
 */
import { NAME_SOUND_MATCH_MIN_LETTERS, spellingOf } from './judge'
import { MAX_SPAN_WORDS } from './matches'
import { vocabularySoundKey, wordsOf } from './sound'
import { isPackTerm, type SpellingTerm, spellingTermText } from './terms'

export const PACK_NOTES_TERMS_MAX = 40

/** Collects the pack words that some texts mention, also by their sound. */
export class PackTermCollector {
  readonly #packWords: string[]
  readonly #forms = new Set<string>()
  readonly #soundKeys = new Set<string>()

  constructor(terms: SpellingTerm[]) {
    this.#packWords = terms.filter(isPackTerm).map(spellingTermText)
  }

  add(text: string): void {
    if (this.#packWords.length === 0) return
    for (const words of text
      .toLowerCase()
      .split(/[^\p{L}\p{M}\p{N} -]/u)
      .map(wordsOf)) {
      for (const from of words.keys()) {
        for (let count = 1; count <= MAX_SPAN_WORDS; count++) this.#addForm(words.slice(from, from + count).join(''))
      }
    }
  }

  /** In the order of the pack. */
  packTermsHeard(max = PACK_NOTES_TERMS_MAX): string[] {
    const heard = this.#packWords.filter((word) => {
      const { norm, soundKey } = spellingOf(word)
      // Sound counts only from NAME_SOUND_MATCH_MIN_LETTERS letters on; a shorter word must occur
      // in its norm form.
      return this.#forms.has(norm) || (norm.length >= NAME_SOUND_MATCH_MIN_LETTERS && this.#soundKeys.has(soundKey))
    })
    return heard.slice(0, max)
  }

  #addForm(form: string): void {
    if (this.#forms.has(form)) return
    this.#forms.add(form)
    this.#soundKeys.add(vocabularySoundKey(form))
  }
}
