/** A line of a live transcript can run for 20 s and hold two people. */

import type { DiarizationInterval } from '@node/speakers/diarization-provider'
import { TurnIndex } from '@node/speakers/turn-index'
import { UNSPACED } from '@shared/text/unspaced'
import type { Seconds } from '@shared/time/durations'
import { lengthOf, middleOf, roundToMillisecond, type TimeSpan } from '@shared/time/spans'

const SPLIT_MIN_SEGMENT_SEC = 6
const SPLIT_MIN_TURN_SEC = 1

/** Before each word, and before each letter of a script without spaces. */
const WORD_START = new RegExp(`(?<=\\s)(?=\\S)|(?=[${UNSPACED}])(?=\\p{L})`, 'u')

interface Word extends TimeSpan {
  text: string
}

interface Line extends Word {
  words?: Word[]
}

/** Cuts long lines between words where the speaker changes. The pieces keep the other fields of their line. */
export function splitSegmentsAtSpeakerTurns<Segment extends Line>(
  segments: readonly Segment[],
  turns: readonly DiarizationInterval[],
): Segment[] {
  const index = new TurnIndex(turns)
  return segments.flatMap((segment) =>
    lengthOf(segment) < SPLIT_MIN_SEGMENT_SEC ? segment : cutLine(segment, speakerChanges(index.within(segment))),
  )
}

/** The times at which another speaker takes over. Someone who talks inside another's turn takes nothing over. */
function speakerChanges(turns: DiarizationInterval[]): Seconds[] {
  const changes: Seconds[] = []
  let current: DiarizationInterval | undefined
  for (const turn of turns) {
    if (lengthOf(turn) < SPLIT_MIN_TURN_SEC || (current && turn.end <= current.end)) continue
    if (current && turn.speaker !== current.speaker) changes.push(roundToMillisecond((current.end + turn.start) / 2))
    current = turn
  }
  return changes
}

function cutLine<Segment extends Line>(line: Segment, cuts: Seconds[]): Segment[] {
  if (cuts.length === 0) return [line]
  const texts = line.text.trim().split(WORD_START)
  // The text is what must survive: it may have been corrected since the words were timed.
  const timedWords = line.words?.length === texts.length ? line.words : undefined
  // An engine without word times gives the whole line as one word, which no piece holds.
  const otherWords = line.words?.length === 1 ? [] : line.words
  const times = texts.map((_, index) => {
    const word = timedWords?.[index]
    return word ? middleOf(word) : line.start + (lengthOf(line) * (index + 0.5)) / texts.length
  })
  const starts = pieceStarts(line.start, cuts, times)
  if (starts.length === 1) return [line]

  return starts.map(({ time, word }, index) => {
    const next = starts[index + 1]
    const span = { start: time, end: next?.time ?? line.end }
    const [from, until] = [index === 0 ? -Infinity : time, next?.time ?? Infinity]
    const words =
      timedWords?.slice(word, next?.word) ?? otherWords?.filter((at) => from <= middleOf(at) && middleOf(at) < until)
    const text = texts.slice(word, next?.word).join('').trimEnd()
    return { ...line, ...span, text, ...(words && { words }) }
  })
}

/** Where each piece starts, in time and in words. A cut that would leave a piece without a word is dropped. */
function pieceStarts(start: Seconds, cuts: Seconds[], wordTimes: Seconds[]): { time: Seconds; word: number }[] {
  const starts = [{ time: start, word: 0 }]
  for (const time of cuts) {
    const word = wordTimes.findIndex((wordTime) => wordTime >= time)
    if (word > (starts.at(-1)?.word ?? 0)) starts.push({ time, word })
  }
  return starts
}
