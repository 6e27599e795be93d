/*
 * Puts the spellings of the given terms into a text one line at a time, and gathers the terms that
 * bear on that text. Each line is matched, then added to the collector in its old wording, then
 * rebuilt with the terms in place. The count and the collector are shared by the lines, so both
 * are complete only once mapInSlices has resolved. Typed terms are returned whether or not the
 * text mentions them; pack words have to be heard first.
 */
import { mapInSlices } from '@main/map-in-slices'
import { NAME_SOUND_MATCH_MIN_LETTERS, spellingOf } from '@shared/text/spelling/judge'
import { createMatcher, MAX_SPAN_WORDS, type VocabularyMatch } from '@shared/text/spelling/matches'
import { vocabularySoundKey, wordsOf } from '@shared/text/spelling/sound'
import { isPackTerm, type SpellingTerm, spellingTermText } from '@shared/text/spelling/terms'

interface SpelledText {
  text: string
  replaced: number
  /** The typed terms, and the pack words that the text mentions. */
  relevantTerms: string[]
}

const PACK_NOTES_TERMS_MAX = 40

/** Writes every match into the text, confident or not: this is for a model to read, not to be stored. */
export async function applyVocabularySpellings(text: string, terms: SpellingTerm[]): Promise<SpelledText> {
  if (terms.length === 0) return { text, replaced: 0, relevantTerms: [] }
  const findMatches = createMatcher(terms)
  const packTerms = new PackTermCollector(terms)
  let replaced = 0
  const lines = await mapInSlices(text.split('\n'), (line) => {
    const matches = findMatches(line)
    replaced += matches.length
    packTerms.add(line)
    return replaceMatches(line, matches)
  })
  const typed = terms.filter((term) => typeof term === 'string')
  return { text: lines.join('\n'), replaced, relevantTerms: [...typed, ...packTerms.packTermsHeard()] }
}

function replaceMatches(text: string, matches: VocabularyMatch[]): string {
  // Each piece is the text since the match before, plus the term. In 'On Superbase now' the match
  // from 3 to 12 gives 'On Supabase', and the tail adds ' now'. This needs matches in text order
  // that don't overlap; with none, the tail is the whole text.
  const pieces = matches.map(({ start, term }, index) => text.slice(matches[index - 1]?.end ?? 0, start) + term)
  return pieces.join('') + text.slice(matches.at(-1)?.end ?? 0)
}

/** Collects the pack words that some texts mention, also by their sound. */
class PackTermCollector {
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
        // Near the end of the words the slice comes out shorter, so a form repeats and #addForm
        // drops it: 'super', 'base' give 'super', 'superbase' and 'base'.
        for (let count = 1; count <= MAX_SPAN_WORDS; count++) this.#addForm(words.slice(from, from + count).join(''))
      }
    }
  }

  /** In the order of the pack. */
  packTermsHeard(): string[] {
    const heard = this.#packWords.filter((word) => {
      const { norm, soundKey } = spellingOf(word)
      return this.#forms.has(norm) || (norm.length >= NAME_SOUND_MATCH_MIN_LETTERS && this.#soundKeys.has(soundKey))
    })
    return heard.slice(0, PACK_NOTES_TERMS_MAX)
  }

  #addForm(form: string): void {
    if (this.#forms.has(form)) return
    this.#forms.add(form)
    this.#soundKeys.add(vocabularySoundKey(form))
  }
}
