const SENTENCE_END = /[.!?…।؟。！？]["'”’»)」』]*$/

export function endsSentence(text: string): boolean {
  return SENTENCE_END.test(text.trimEnd())
}
