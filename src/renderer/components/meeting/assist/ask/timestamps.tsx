/** The moments that an answer cites. */
import { useT } from '@renderer/lib/i18n'
import { parseTimestamp } from '@shared/notes/timestamps'
import type { Seconds } from '@shared/time/durations'
import type { ReactNode } from 'react'
import { askBarWords } from './words'

/** [12:41], [1:02:03], [~12:41] */
const ANSWER_TIMESTAMP = /\[~?((?:\d{1,2}:)?\d{1,2}:\d{2})\]/g

/**
 * Cuts the text into plain pieces and links. "See [12:41] now" becomes "See ", a link and " now".
 */
export function linkTimestamps(text: string, onClick: (time: Seconds) => void): ReactNode {
  const pieces: ReactNode[] = []
  let end = 0
  for (const { 0: label, 1: stamp = '', index } of text.matchAll(ANSWER_TIMESTAMP)) {
    // The position of the match serves as key, being unique within one text.
    pieces.push(text.slice(end, index), <TimestampLink key={index} label={label} stamp={stamp} onClick={onClick} />)
    end = index + label.length
  }
  // A match is at least six characters long, so an end of zero means that there was none, and the
  // text returns as it came.
  return end === 0 ? text : [...pieces, text.slice(end)]
}

/** In the notes only the form with "~" is a link. */
export function withNotesTimestamps(answer: string): string {
  // The group leaves out a "~" already there, so [12:41] and [~12:41] both become [~12:41], and a
  // second pass changes nothing.
  return answer.replace(ANSWER_TIMESTAMP, '[~$1]')
}

function TimestampLink({ label, stamp, onClick }: { label: string; stamp: string; onClick(time: Seconds): void }) {
  const { t } = useT(askBarWords)
  return (
    <button
      type="button"
      dir="ltr"
      data-ask-timestamp={stamp}
      title={t('meetingAskShowInTranscript', { time: stamp })}
      className="rounded-mark text-acctx tabular-nums underline-offset-3 hover:underline"
      onClick={() => onClick(parseTimestamp(stamp))}
    >
      {label}
    </button>
  )
}
