/*
 * Turns transcript lines into spans that carry their times as data attributes, which is how a
 * click finds the moment to play from. A timed line gets a span for each word; an untimed one is a
 * single run of text. The memo comparison walks the lines and then, through `haveSameWords`, their
 * words, so a new array with equal content draws nothing again.
 */
import type { SpokenWord, TranscriptLine } from '@renderer/lib/reader/transcript-lines'
import { SECOND } from '@shared/time/durations'
import { Fragment, memo } from 'react'
import { lineId } from './use-follow-along'

/** The words of one paragraph. They are drawn again only when one of them has changed. */
export const SpokenLines = memo(
  function SpokenLines({ lines }: { lines: TranscriptLine[] }) {
    return lines.map(({ index, start, words, isTimed }) => {
      const place = { 'data-reader-line-start': start / SECOND, 'data-reader-clip-line': start / SECOND }
      return (
        <Fragment key={index}>
          {words[0]?.isSpaced && ' '}
          <span id={lineId(index)} {...place} data-reader-text-line={isTimed ? undefined : ''}>
            {isTimed ? words.map(timedWord) : words.map(({ text }) => text).join(' ')}
          </span>
        </Fragment>
      )
    })
  },
  (before, after) =>
    before.lines.length === after.lines.length &&
    before.lines.every((line, at) => line.index === after.lines[at]?.index && haveSameWords(line, after.lines[at])),
)

/**
 * The first word leaves out its space, because `SpokenLines` has put it before the line's span.
 */
function timedWord({ text, start, end, isSpaced }: SpokenWord, index: number) {
  return (
    <Fragment key={index}>
      {isSpaced && index > 0 && ' '}
      <span data-reader-word="" data-reader-clip-start={start / SECOND} data-reader-clip-end={end / SECOND}>
        {text}
      </span>
    </Fragment>
  )
}

function haveSameWords({ words }: TranscriptLine, other: TranscriptLine): boolean {
  return (
    words.length === other.words.length &&
    words.every(({ text, start, end }, at) => {
      const word = other.words[at]
      return text === word?.text && start === word.start && end === word.end
    })
  )
}
