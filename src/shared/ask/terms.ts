/** What of a question is looked up in the passages, and how much of it a passage holds. */
import { segmentWords, spaceOut } from '../text/unspaced'
import { stopWords } from './stop-words'

export interface AskTerms {
  words: string[]
  /** Pairs of Han characters, runs of Katakana and the words of Thai: these scripts are written without spaces. */
  cjk: string[]
}

const MAX_WORD_TERMS = 12
const MAX_CJK_TERMS = 12
const MIN_STEM_CHARS = 3

export const CHARS_PER_TOKEN = 3.5

const BETWEEN_WORDS = /[^\p{L}\p{N}\p{M}]+/u
const IS_ASCII = /^\p{ASCII}*$/u
const HAN = /\p{Script=Han}/u
const KATAKANA = /[\p{Script=Katakana}ー]/u
const HIRAGANA = /\p{Script=Hiragana}/u
const HANGUL = /\p{Script=Hangul}/u
/** Only a dictionary tells their words. */
const THAI_AND_ALIKE = /[\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u
const WIDE = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}\u3000-\u303f\uff00-\uff60]/gu
const HANGUL_PARTICLE = /(?<=.{2})(?:에서|에게|으로|까지|부터|하고|이랑|[은는이가을를에의와과도로만])$/u

const foldedStopWords = new Set([...stopWords].map(foldText))

/** As the index folds its words: outside Latin an accent makes another letter, apart from the one of Russian "ё". */
export function foldText(text: string): string {
  if (IS_ASCII.test(text)) return text.toLowerCase()
  return text
    .normalize('NFC')
    .replace(/(?!\p{ASCII})\p{Script=Latin}/gu, (letter) => letter.normalize('NFD').replace(/\p{M}/gu, ''))
    .toLowerCase()
    .replaceAll('ё', 'е')
}

/** As the index has them. */
export function wordsOf(text: string): string[] {
  return foldText(text).split(BETWEEN_WORDS).filter(Boolean)
}

export function askTerms(question: string): AskTerms {
  const words = new Set<string>()
  const cjk = new Set<string>()
  for (const token of foldText(question).split(BETWEEN_WORDS)) {
    const { han, katakana, rest } = cjkRuns(token)
    const thai = THAI_AND_ALIKE.test(rest) ? Array.from(segmentWords(rest), ({ segment }) => segment) : []
    for (const term of [...han.flatMap(hanTerms), ...[...katakana, ...thai].filter((run) => run.length > 1)]) {
      if (cjk.size < MAX_CJK_TERMS) cjk.add(term)
    }
    for (const each of thai.length > 0 ? [] : rest.split(' ')) {
      const word = HANGUL.test(each) ? each.replace(HANGUL_PARTICLE, '') : each
      const isTelling = word.length > 1 && !foldedStopWords.has(each) && !foldedStopWords.has(word)
      if (isTelling && words.size < MAX_WORD_TERMS) words.add(word)
    }
  }
  return { words: [...words], cjk: [...cjk] }
}

export function hasTerms({ words, cjk }: AskTerms): boolean {
  return words.length + cjk.length > 0
}

/** The word and its stems, so that "pricing" also finds "price". */
export function termVariants(word: string): string[] {
  const stems = [word]
  if (/^[a-z0-9]+$/.test(word)) {
    stems.push(withoutEnglishEnding(word))
    if (word.length >= 8) stems.push(word.slice(0, -2))
  } else if (/\p{Script=Cyrillic}/u.test(word)) {
    if (word.length >= 5) stems.push(word.slice(0, word.length >= 7 ? -2 : -1))
  } else if (word.length >= 8 && !HANGUL.test(word)) {
    stems.push(word.slice(0, -2))
  }
  return [...new Set(stems)].filter((stem) => stem === word || stem.length >= MIN_STEM_CHARS)
}

/** A shorter word would be the beginning of too many others. In Korean a word is two letters, and its particle follows. */
export function isBeginning(word: string): boolean {
  return word.length >= (HANGUL.test(word) ? 2 : 4)
}

/** Empty when no word can be looked up. */
export function ftsMatchExpression(words: readonly string[]): string {
  return words
    .filter((word) => !word.includes('"'))
    .flatMap(termVariants)
    .map((variant) => `"${variant}"${isBeginning(variant) ? '*' : ''}`)
    .join(' OR ')
}

/** The index has these scripts character by character, so a term is a phrase. */
export function cjkMatchExpression(cjk: readonly string[]): string {
  return cjk.map((term) => `"${spaceOut(term).trim()}"`).join(' OR ')
}

/** How many of the terms a text holds. */
export function passageCoverage(text: string, { words, cjk }: AskTerms): number {
  const folded = foldText(text)
  const tokens = folded.split(BETWEEN_WORDS)
  const isSaid = (word: string) => {
    const variants = termVariants(word)
    return tokens.some((token) => variants.some((variant) => token.startsWith(variant)))
  }
  return words.filter(isSaid).length + cjk.filter((term) => folded.includes(term)).length
}

export function estimateTokens(text: string): number {
  const wide = text.match(WIDE)?.length ?? 0
  return Math.ceil(wide + (text.length - wide) / CHARS_PER_TOKEN)
}

/** Particles and verb endings are written in Hiragana, so it only separates. */
function cjkRuns(token: string): { han: string[]; katakana: string[]; rest: string } {
  const runs = { han: [] as string[], katakana: [] as string[], rest: '' }
  let kind: 'han' | 'katakana' | null = null
  for (const character of token) {
    const next = HAN.test(character) ? 'han' : KATAKANA.test(character) ? 'katakana' : null
    if (next && next === kind) runs[next].push(runs[next].pop() + character)
    else if (next) runs[next].push(character)
    else runs.rest += HIRAGANA.test(character) ? ' ' : character
    kind = next
  }
  return runs
}

function hanTerms(run: string): string[] {
  if (stopWords.has(run)) return []
  const characters = [...run]
  const pairs = characters.slice(1).map((character, index) => `${characters[index]}${character}`)
  return pairs.filter((pair) => pair === run || !stopWords.has(pair))
}

function withoutEnglishEnding(word: string): string {
  const { length } = word
  if (length >= 6 && word.endsWith('ing')) return word.slice(0, -3)
  if (length >= 5 && word.endsWith('ies')) return word.slice(0, -2)
  if (length >= 5 && /e[ds]$/.test(word)) return word.slice(0, -2)
  return length >= 4 && /[^s]s$/.test(word) ? word.slice(0, -1) : word
}
