/** No recognizer takes a list of words, so what it misheard is corrected by the person's dictionary and word packs. */
import { listenedWords } from '@cloud/areas/vocabulary/term-packs'
import type { Store } from '@cloud/store/store'
import { combineSpellingTerms } from '@shared/text/spelling/terms'
import { createSpeller } from '@shared/text/spelling/timed-words'
import type { Recognizer } from './recognizer'

export function createSpellerOf(store: Store, userId: string) {
  const { own, learned, packs } = listenedWords(store, userId)
  return createSpeller(combineSpellingTerms([...own, ...learned], packs))
}

/** For live speech, where previews and final lines must agree. */
export function withSpellingOf(store: Store, userId: string, recognizer: Recognizer): Recognizer {
  const spell = createSpellerOf(store, userId)
  return {
    name: recognizer.name,
    canDecodeRepeatedly: recognizer.canDecodeRepeatedly,
    async decode(pcm) {
      const heard = await recognizer.decode(pcm)
      return { ...heard, words: spell(heard.words) }
    },
    close: () => recognizer.close(),
  }
}
