import { Button } from '@renderer/components/ui/Button'
import { Input } from '@renderer/components/ui/Input'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { useT } from '@renderer/lib/i18n'
import type { NotesMoment } from '@shared/notes/moments'
import { clockText } from '@shared/time/clock'
import type { Seconds } from '@shared/time/durations'
import { Bookmark, Camera } from 'lucide-react'
import { type KeyboardEvent, useState } from 'react'
import { PlayTime } from './NotesText'
import { readerNotesWords } from './words'

export interface MomentQuote {
  speaker: string | null
  text: string
}

interface MomentCardProps {
  moment: NotesMoment
  onPlay(time: Seconds): void
  quoteAt(time: Seconds): MomentQuote | null
  onComment?: (comment: string) => Promise<void>
}

/** A moment that the person marked, or a screenshot: its time, what was being said, and the picture. */
export function MomentCard({ moment, onPlay, quoteAt, onComment }: MomentCardProps) {
  const { t } = useT(readerNotesWords)
  const { atSec, kind, quote, picture } = moment
  const time = clockText(atSec)
  const said = quote ? null : quoteAt(atSec)
  const Icon = kind === 'screenshot' ? Camera : Bookmark
  return (
    <section
      aria-label={t(kind === 'screenshot' ? 'v2MomentScreenshotAt' : 'v2MomentBookmarkAt', { time })}
      className="group my-3"
    >
      <PlayTime time={atSec} onPlay={onPlay} />
      <div className="flex items-start gap-2.5 text-tx2">
        <Icon aria-hidden className="mt-1.5 size-3.5 shrink-0 text-tx3" />
        <div className="min-w-0 flex-1">
          {quote && <p>{quote}</p>}
          {said && (
            <p>
              {said.speaker && `${said.speaker}: `}“{said.text}”
            </p>
          )}
          {picture && <img src={picture.src} alt={picture.alt || t('v2MomentScreenshotAt', { time })} />}
          {onComment && <Comment time={time} onComment={onComment} />}
        </div>
      </div>
    </section>
  )
}

function Comment({ time, onComment }: { time: string; onComment(comment: string): Promise<void> }) {
  const { t } = useT(readerNotesWords)
  const [comment, setComment] = useState<string | null>(null)
  const [save, isBusy] = useBusyAction(async () => {
    if (comment?.trim()) await onComment(comment.trim())
    setComment(null)
  })

  function onKeyDown(event: KeyboardEvent) {
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Enter') void save()
    if (event.key === 'Escape') setComment(null)
  }

  if (comment === null) {
    return (
      <Button
        variant="link"
        size="sm"
        className="px-0 opacity-0 focus-visible:opacity-100 group-hover:opacity-100"
        onClick={() => setComment('')}
      >
        {t('readerMomentComment')}
      </Button>
    )
  }
  return (
    <Input
      autoFocus
      aria-label={t('readerMomentCommentFor', { time })}
      placeholder={t('readerMomentComment')}
      disabled={isBusy}
      value={comment}
      className="mt-1"
      onChange={({ target }) => setComment(target.value)}
      onKeyDown={onKeyDown}
      onBlur={() => save()}
    />
  )
}
