/** Whisper sometimes returns German or Dutch without any punctuation. A punctuated prompt mends that, but may cost words. */

/** ASCII only: on Windows `whisper-cli` reads its arguments in the system's code page. */
const PUNCTUATION_PROMPTS = new Map([
  ['de', 'Hallo, willkommen. Wie geht es Ihnen? Gut, danke.'],
  ['nl', 'Hallo, welkom. Hoe gaat het met u? Goed, dank u.'],
])

const UNPUNCTUATED_MIN_WORDS = 12
const REDECODE_MIN_WORD_RECALL = 0.85
const REDECODE_MAX_EXTRA_WORD_SHARE = 0.15
const SENTENCE_PUNCTUATION = /[.!?…](?!\d)/

type RedecodeJudgement =
  { ok: true } | { ok: false; reason: 'empty' | 'still_unpunctuated' | 'lost_words' | 'extra_words' | 'prompt_echo' }

export function punctuationPromptFor(language: string | null | undefined): string | null {
  const [primary = ''] = (language ?? '').trim().toLowerCase().split(/[-_]/)
  return PUNCTUATION_PROMPTS.get(primary) ?? null
}

/** The context has room for the prompt alone, so whisper still does not read its own earlier text. */
export function punctuationPromptArgs(prompt: string): string[] {
  return ['-mc', '24', '--carry-initial-prompt', '--prompt', prompt]
}

function normalisedWords(text: string): string[] {
  return letterWords(text.toLowerCase())
}

export function isUnpunctuatedSegment(text: string): boolean {
  const words = letterWords(text)
  const capitalised = words.map((word) => /^\p{Lu}/u.test(word))
  return (
    words.length >= UNPUNCTUATED_MIN_WORDS &&
    /\p{Ll}/u.test(text) &&
    !SENTENCE_PUNCTUATION.test(text) &&
    !capitalised[0] &&
    capitalised.filter(Boolean).length <= 1
  )
}

export function judgePunctuationRedecode(
  textsBefore: string[],
  textsAfter: string[],
  prompt: string,
): RedecodeJudgement {
  const textAfter = textsAfter.join(' ')
  const before = normalisedWords(textsBefore.join(' '))
  const after = normalisedWords(textAfter)
  if (after.length === 0) return { ok: false, reason: 'empty' }
  if (!SENTENCE_PUNCTUATION.test(textAfter)) return { ok: false, reason: 'still_unpunctuated' }
  if (countMatches(before, after) < before.length * REDECODE_MIN_WORD_RECALL) return { ok: false, reason: 'lost_words' }
  const allowedExtra = Math.max(2, Math.ceil(before.length * REDECODE_MAX_EXTRA_WORD_SHARE))
  if (after.length > before.length + allowedExtra) return { ok: false, reason: 'extra_words' }
  const isEchoed = (sentence: string[]) =>
    sentence.length >= 2 && contains(after, sentence) && !contains(before, sentence)
  if (
    prompt
      .split(/[.!?]+/)
      .map(normalisedWords)
      .some(isEchoed)
  )
    return { ok: false, reason: 'prompt_echo' }
  return { ok: true }
}

function letterWords(text: string): string[] {
  return text.match(/[\p{L}\p{M}]+/gu) ?? []
}

/** Each word of `pool` matches once. */
function countMatches(words: string[], pool: string[]): number {
  const left = [...pool]
  for (const word of words) {
    const index = left.indexOf(word)
    if (index >= 0) left.splice(index, 1)
  }
  return pool.length - left.length
}

function contains(words: string[], phrase: string[]): boolean {
  return ` ${words.join(' ')} `.includes(` ${phrase.join(' ')} `)
}
