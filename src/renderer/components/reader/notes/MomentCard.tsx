import { IconButton } from '@renderer/components/ui/IconButton'
import { Input } from '@renderer/components/ui/Input'
import { takeLostFocus } from '@renderer/components/ui/take-lost-focus'
import { useT } from '@renderer/lib/i18n'
import { isEnter, isEscape } from '@renderer/lib/keys'
import type { NotesMoment } from '@shared/notes/moments'
import { clockText } from '@shared/time/clock'
import type { Seconds } from '@shared/time/durations'
import { Bookmark, Camera, MessageSquarePlus } from 'lucide-react'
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
  const [isCommenting, setCommenting] = useState(false)
  const { atSec, kind, quote, picture } = moment
  const time = clockText(atSec)
  const said = quote ? null : quoteAt(atSec)
  const Icon = kind === 'screenshot' ? Camera : Bookmark
  return (
    <section
      aria-label={t(kind === 'screenshot' ? 'v2MomentScreenshotAt' : 'v2MomentBookmarkAt', { time })}
      className="group my-2 text-tx2"
    >
      <PlayTime time={atSec} onPlay={onPlay} />
      <div className="flex items-start gap-2.5">
        <Icon aria-hidden className="mt-2 size-3.5 shrink-0 text-tx3" />
        <div className="min-w-0 flex-1">
          <p>{quote || (said && `${said.speaker ? `${said.speaker}: ` : ''}“${said.text}”`)}</p>
          {picture && <img src={picture.src} alt={picture.alt || t('v2MomentScreenshotAt', { time })} />}
        </div>
        {onComment && !isCommenting && (
          <IconButton
            ref={takeLostFocus}
            size="sm"
            label={t('readerMomentComment')}
            className="mt-0.5 opacity-0 focus-visible:opacity-100 group-hover:opacity-100"
            onClick={() => setCommenting(true)}
          >
            <MessageSquarePlus className="size-3.5" />
          </IconButton>
        )}
      </div>
      {onComment && isCommenting && (
        <CommentField time={time} onComment={onComment} onClose={() => setCommenting(false)} />
      )}
    </section>
  )
}

interface CommentFieldProps {
  time: string
  onComment(comment: string): Promise<void>
  onClose(): void
}

/** Clicking elsewhere keeps what was typed. */
function CommentField({ time, onComment, onClose }: CommentFieldProps) {
  const { t } = useT(readerNotesWords)
  const [comment, setComment] = useState('')

  /** The comment shows at once. A field that went only once it is saved would move what is being clicked below it. */
  function save() {
    onClose()
    if (comment.trim()) void onComment(comment.trim())
  }

  function onKeyDown(event: KeyboardEvent) {
    if (isEnter(event.nativeEvent)) save()
    if (isEscape(event.nativeEvent)) onClose()
  }

  return (
    <Input
      autoFocus
      aria-label={t('readerMomentCommentFor', { time })}
      placeholder={t('readerMomentComment')}
      value={comment}
      className="mt-1"
      onChange={({ target }) => setComment(target.value)}
      onKeyDown={onKeyDown}
      // Once the focus has arrived elsewhere, which "Add a comment" would else take for lost.
      onBlur={() => setTimeout(save)}
    />
  )
}
