/** Cleans what a live recogniser shows before its words settle. Only for display: saved text is never tidied. */
import { describePendingWords } from '@renderer/lib/transcript/untranscribed-stretch'

const CACHE_SIZE = 500

const NO_COMMA_AFTER = new Set(
  `a an the my your our their of
   une du au aux je
   eine einen einem einer zum zur vom beim
   el los las del`.split(/\s+/),
)

/** Words that are rightly said twice: "nous nous voyons", "she had had enough", "very very good". */
const MAY_BE_DOUBLED = new Set('nous vous had that very really no so bye ha das die der sie très muy'.split(' '))

interface Token {
  core: string
  punct: string
}

const cache = new Map<string, string>()

/** A line as the person reads it. */
export function showLiveText(text: string): string {
  return describePendingWords(text, true) ?? tidyLiveText(text)
}

export function tidyLiveText(text: string): string {
  const tidied = cache.get(text) ?? tidyUncached(text)
  cache.delete(text)
  cache.set(text, tidied)
  if (cache.size > CACHE_SIZE) cache.delete(cache.keys().next().value as string)
  return tidied
}

/** A text that needs no change is returned as it is, with its spacing. */
function tidyUncached(text: string): string {
  const kept: Token[] = []
  for (const token of tokensOf(normaliseCommas(text))) {
    if (token.punct === ',' && NO_COMMA_AFTER.has(token.core.toLowerCase())) token.punct = ''
    const previous = kept.at(-1)
    if (previous && isRepeat(previous, token)) previous.punct = token.punct
    else kept.push(token)
  }
  const tidied = textOf(kept)
  return tidied === textOf(tokensOf(text)) ? text : tidied
}

/** The moving words to show after `text`, without a first word that only repeats its last. */
export function tidyLiveTail(text: string, tail: string): string {
  const tidiedTail = tidyUncached(tail.trim())
  const [first, ...rest] = tokensOf(tidiedTail)
  const last = tokensOf(tidyLiveText(text.trim())).at(-1)
  return first && last && isRepeat(last, first) ? textOf(rest) : tidiedTail
}

/** One comma, directly after its word. Those inside a number stay. */
function normaliseCommas(text: string): string {
  return text.replace(/\s*,(\s*,)*/g, ',').replace(/,(?=\p{L})/gu, ', ')
}

const EUROPEAN = /[\p{Script=Latin}\p{Script=Cyrillic}\p{Script=Greek}]/u

/**
 * Not across the end of a sentence, and not for digits, where "5 5" may be a phone number. In Hindi and Korean a doubled
 * word has a meaning of its own, so only European letters count.
 */
function isRepeat(previous: Token, next: Token): boolean {
  const word = next.core.toLowerCase()
  const isSameWord = EUROPEAN.test(word) && word === previous.core.toLowerCase()
  return isSameWord && !MAY_BE_DOUBLED.has(word) && !/[.!?]/.test(previous.punct)
}

function tokensOf(text: string): Token[] {
  return (text.match(/\S+/g) ?? []).map((word) => {
    const core = word.replace(/[.,!?;:…]+$/, '')
    return { core, punct: word.slice(core.length) }
  })
}

function textOf(tokens: Token[]): string {
  return tokens.map(({ core, punct }) => core + punct).join(' ')
}
