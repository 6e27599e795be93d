/** What counts as one word, and what as no speech at all, in whisper's output. */

const SPACELESS_SCRIPTS = ['Han', 'Hiragana', 'Katakana', 'Thai', 'Lao', 'Khmer', 'Myanmar', 'Tibetan']
const SPACELESS = new RegExp(`[${SPACELESS_SCRIPTS.map((script) => `\\p{Script=${script}}`).join('')}ー]`, 'u')
/** With marks: in Indic scripts most vowels are marks. */
const LETTER = /[\p{L}\p{M}]/u

/** Whether `piece`, which opens a segment without a space, is the rest of the word that ended the one before. */
export function continuesWordAcrossSegments(previousWord: string, piece: string): boolean {
  const [last, first] = [[...previousWord].at(-1), [...piece][0]]
  return [last, first].every((character) => character && LETTER.test(character) && !SPACELESS.test(character))
}

/** Whether a whole segment is nothing but annotations, such as "[Silence]" or "(MUSIC PLAYING)". */
export function isNonSpeechAnnotation(segmentText: string): boolean {
  return /^(?:\[[^[\]]*\]\s*|\([^()]*\)\s*)+$/.test(segmentText.trim())
}

/** Whether a word opens or closes an annotation, such as "[" or "NAMES]". */
export function isNonSpeechAnnotationWord(text: string): boolean {
  return /^[[(]|[\])]$/.test(text.trim())
}

/** Whether the last letter is of a script that is written without spaces. */
export function endsUnspaced(text: string): boolean {
  return SPACELESS.test([...text].at(-1) ?? '')
}

/** With a space between two words, unless both are of a script that is written without. */
export function joinWords(words: readonly { text: string }[]): string {
  return words.reduce((joined, { text }) => {
    const word = text.trim()
    const isSpaceless = SPACELESS.test(joined.slice(-2)) && SPACELESS.test(word.charAt(0))
    return joined && !isSpaceless ? `${joined} ${word}` : joined + word
  }, '')
}
