import { type Milliseconds, SECOND } from '@shared/time/durations'

const SENTENCE_PAUSE = 1.5 * SECOND
const LONG_SILENCE = 5 * SECOND
const MOST_WORDS = 120
const SENTENCE_END = /[.!?…。！？؟]["”’)]*$/

export interface TimedWord {
  text: string
  start: Milliseconds
  end?: Milliseconds
  speaker?: string | null
}

export interface Paragraph<Word extends TimedWord> {
  speaker: string | null
  words: Word[]
  /** The place of its first word in the whole list. */
  firstWord: number
}

/** A paragraph ends with its speaker, after a long silence, at a sentence with a pause, or when it is full. */
export function groupWordsIntoParagraphs<Word extends TimedWord>(words: readonly Word[]): Paragraph<Word>[] {
  const paragraphs: Paragraph<Word>[] = []
  words.forEach((word, index) => {
    const open = paragraphs.at(-1)
    const speaker = word.speaker ?? null
    if (open && open.speaker === speaker && !isBreakDue(open.words, word)) open.words.push(word)
    else paragraphs.push({ speaker, words: [word], firstWord: index })
  })
  return paragraphs
}

function isBreakDue(spoken: TimedWord[], next: TimedWord): boolean {
  const last = spoken.at(-1)
  if (!last) return false
  const gap = next.start - (last.end ?? last.start)
  return (
    spoken.length >= MOST_WORDS || gap > LONG_SILENCE || (gap >= SENTENCE_PAUSE && SENTENCE_END.test(last.text.trim()))
  )
}
