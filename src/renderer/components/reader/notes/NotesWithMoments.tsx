import type { StoredNoteLine } from '@shared/notes/line-times'
import { type NotesMoment, notesPieces } from '@shared/notes/moments'
import type { Seconds } from '@shared/time/durations'
import { useMemo } from 'react'
import { MomentCard, type MomentQuote } from './MomentCard'
import { NotesText } from './NotesText'

interface NotesWithMomentsProps {
  markdown: string
  lineTimes: StoredNoteLine[]
  momentOf(text: string): Seconds | null
  onPlay(time: Seconds): void
  /** What was being said, for a moment that does not quote it. */
  quoteAt(time: Seconds): MomentQuote | null
  /** `index` counts the moments. Absent when the notes can only be read. */
  onComment?: (index: number, comment: string) => Promise<void>
}

/** The person's notes, with what they marked while the recording ran. */
export function NotesWithMoments({ markdown, lineTimes, momentOf, onPlay, quoteAt, onComment }: NotesWithMomentsProps) {
  const pieces = useMemo(() => notesPieces(markdown), [markdown])
  let moments = 0
  const draw = (moment: NotesMoment, key: number) => {
    const index = moments++
    const comment = onComment && ((text: string) => onComment(index, text))
    return <MomentCard key={key} moment={moment} onPlay={onPlay} quoteAt={quoteAt} onComment={comment} />
  }
  return (
    <div dir="auto" className="notes-surface wrap-anywhere relative block overflow-visible ps-15 text-read">
      {pieces.map((piece, key) =>
        piece.kind === 'moment' ? (
          draw(piece.moment, key)
        ) : (
          // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of a text have no ids
          <NotesText key={key} blocks={piece.blocks} lineTimes={lineTimes} momentOf={momentOf} onPlay={onPlay} />
        ),
      )}
    </div>
  )
}
