const SENTENCE_END = /[.!?…।؟。！？]["'”’»)」』]*$/
/** Chinese and Japanese signs are wide, and have their blank in themselves. */
const WIDE_END = /[。！？）」』]$/

export function endsSentence(text: string): boolean {
  return SENTENCE_END.test(text.trimEnd())
}

/** Sentences of the interface that stand one after the other. Those that do not apply are left out. */
export function joinSentences(...sentences: (string | false | null | undefined)[]): string {
  return sentences.reduce<string>((text, sentence) => {
    if (!sentence) return text
    return text && !WIDE_END.test(text) ? `${text} ${sentence}` : text + sentence
  }, '')
}
