/** How a person wants the words written down. Timed words and text always agree. */
import type { RecognizedWord } from '@cloud/areas/speech/recognizer'
import type { TextOptions } from '@shared/cloud/transcription'

/** By language, because the German "um" is a real word. */
const FILLERS: Record<string, RegExp> = {
  en: /^(u+m+|u+h+m*|e+r+m+|h+m+|m{2,})$/i,
  de: /^(ä+h+m*|ö+h+m*|h+m+|m{2,})$/i,
  fr: /^(e+u+h+|h+e+u+|h+m+)$/i,
}
const ANY_FILLER = /^(h+m+|m{2,})$/i

const SWEAR_WORDS =
  /^(mother)?(fuck\w*|shit\w*|bullshit|bitch\w*|asshole\w*|cunts?|bastards?|dickheads?|scheiß\w*|scheiss\w*|arschl\w+|fick\w*|merde|putain|connards?|mierda|joder|puta)$/iu

const EMAIL = /\S+@\S+\.\p{L}{2,}/u
const DIGIT_WORD = /^(zero|oh|one|two|three|four|five|six|seven|eight|nine)$/i
const DIGITS = /^[\d()+./-]*\d[\d()+./-]*[,;:!?]?$/
const DATE = /^\d{1,4}([-./])\d{1,2}\1\d{1,4}\D*$/
/** From here on a number is that of a phone, card or account. */
const FEWEST_PRIVATE_DIGITS = 7

type Rewrite = (words: RecognizedWord[]) => RecognizedWord[]

/** Rewrites the words of one line. An option that is absent changes nothing. */
export function rewriterFor(options: TextOptions, language: string | null): Rewrite {
  const { fillerWords, piiRedaction, profanityFilter, punctuate, formatText } = options
  const steps: (Rewrite | false | undefined)[] = [
    fillerWords === false && ((words) => withoutFillers(words, language)),
    piiRedaction && hidePrivateFacts,
    profanityFilter && eachText((text) => text.replace(/[\p{L}\p{N}]+/gu, maskSwearWord)),
    punctuate === false && eachText((text) => text.replace(/[.,;:!?…。，、！？]+(?=\s*$)|(?<=^\s*)[¿¡]+/gu, '')),
    formatText === false && eachText((text) => text.toLowerCase()),
  ]
  return (words) => steps.reduce((rewritten, step) => (step ? step(rewritten) : rewritten), words)
}

function eachText(rewrite: (text: string) => string): Rewrite {
  return (words) => words.map((word) => ({ ...word, text: rewrite(word.text) }))
}

function withoutFillers(words: RecognizedWord[], language: string | null): RecognizedWord[] {
  const filler = FILLERS[language?.slice(0, 2) ?? ''] ?? ANY_FILLER
  const kept = words.filter(({ text }) => !filler.test(bare(text)))
  const [first] = kept
  const beganWithCapital = /^\s*\p{Lu}/u.test(words[0]?.text ?? '')
  if (!first || !beganWithCapital || first === words[0]) return kept
  return [{ ...first, text: first.text.replace(/\p{L}/u, (letter) => letter.toUpperCase()) }, ...kept.slice(1)]
}

function hidePrivateFacts(words: RecognizedWord[]): RecognizedWord[] {
  const hidden = words.map((word) => ({ ...word, text: word.text.replace(EMAIL, '[e-mail]') }))
  let run: RecognizedWord[] = []
  // One more round than there are words ends a run that reaches the last of them.
  for (const word of [...hidden, null]) {
    if (word && isDigits(word.text)) {
      run.push(word)
      continue
    }
    const digits = run.reduce((sum, { text }) => sum + Math.max(1, text.match(/\d/g)?.length ?? 0), 0)
    if (digits >= FEWEST_PRIVATE_DIGITS) for (const part of run) part.text = part.text.replace(/\p{L}+|\d/gu, '#')
    run = []
  }
  return hidden
}

function isDigits(text: string): boolean {
  const written = text.trim()
  return DIGIT_WORD.test(bare(written)) || (DIGITS.test(written) && !DATE.test(written))
}

function maskSwearWord(word: string): string {
  return SWEAR_WORDS.test(word) ? word.slice(0, 1) + '*'.repeat(word.length - 1) : word
}

function bare(text: string): string {
  return text.replace(/[^\p{L}\p{N}]/gu, '')
}
