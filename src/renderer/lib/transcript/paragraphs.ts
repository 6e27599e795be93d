import { countWords } from '@shared/recordings/too-short'
import { type Milliseconds, SECOND } from '@shared/time/durations'

const SENTENCE_PAUSE = 1.5 * SECOND
const LONG_SILENCE = 5 * SECOND
const MOST_WORDS = 120
const LONGEST_WORD = 10
const SENTENCE_END = /[.!?…。！？؟]["”’)]*$/

interface TimedWord {
  text: string
  start: Milliseconds
  end?: Milliseconds
  speaker?: string | null
  /** The line that it belongs to. */
  segment?: number
}

interface Paragraph<Word extends TimedWord> {
  speaker: string | null
  words: Word[]
  /** The place of its first word in the whole list. */
  firstWord: number
}

/**
 * A paragraph ends with its speaker, after a long silence, at a sentence with a pause, or when it is full. A full one
 * gives the sentence, or the line, that it would cut in two to the next.
 */
export function groupWordsIntoParagraphs<Word extends TimedWord>(words: readonly Word[]): Paragraph<Word>[] {
  const paragraphs: Paragraph<Word>[] = []
  let length = 0
  words.forEach((word, index) => {
    const open = paragraphs.at(-1)
    const speaker = word.speaker ?? null
    const goesOn = open && open.speaker === speaker && !hasPause(open.words, word)
    if (goesOn && length < MOST_WORDS) {
      open.words.push(word)
      length += lengthOf(word)
      return
    }
    const begun = goesOn ? open.words.splice(keptOfFull(open.words, word)) : []
    paragraphs.push({ speaker, words: [...begun, word], firstWord: index - begun.length })
    length = begun.length + lengthOf(word)
  })
  return paragraphs
}

function hasPause(spoken: TimedWord[], next: TimedWord): boolean {
  const last = spoken.at(-1)
  if (!last) return false
  const gap = next.start - (last.end ?? last.start)
  return gap > LONG_SILENCE || (gap >= SENTENCE_PAUSE && endsSentence(last))
}

/** Without spaces, as in Chinese, what an engine gives as one word can be a whole sentence. */
function lengthOf({ text }: TimedWord): number {
  return text.length > LONGEST_WORD ? countWords(text) : 1
}

/**
 * How many words a full paragraph keeps. Some engines write no full stops. Then it ends with a line, so that a change of
 * its speaker changes no word of the next one.
 */
function keptOfFull(words: TimedWord[], next: TimedWord): number {
  const endsLine = ({ segment }: TimedWord, index: number) => segment !== (words[index + 1] ?? next).segment
  const ends = [endsSentence, endsLine].map((isEnd) => words.findLastIndex(isEnd) + 1)
  return ends.find((end) => end > MOST_WORDS / 2) ?? words.length
}

function endsSentence({ text }: TimedWord): boolean {
  return SENTENCE_END.test(text.trim())
}
