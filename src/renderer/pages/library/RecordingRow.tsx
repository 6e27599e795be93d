import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { formatDate, formatDurationSec } from '@renderer/lib/dates'
import { type Translator, useT } from '@renderer/lib/i18n'
import type { Transcript } from '@renderer/lib/library/entries'
import { type ReaderParams, recordingHref } from '@renderer/lib/navigation/open-recording'
import { Trash2 } from 'lucide-react'
import { memo } from 'react'
import { Link } from 'react-router'
import type { RecordingLine } from './lines'
import { RecordingChips } from './RecordingChips'
import { isLocal, sourceOf } from './views'
import { libraryPageWords } from './words'

const FIGURE_CLASSES = 'shrink-0 truncate text-end text-small text-tx2 tabular-nums'

/** More than any row can show; the rest would only be laid out and read aloud. */
const MOST_CHARACTERS = 300

interface RecordingRowProps {
  line: RecordingLine
  /** What the reader gets to know of this list. */
  readerParams: ReaderParams
  /** The one row that Tab reaches. */
  isActive: boolean
  onActivate(key: string): void
  onDelete(recording: Transcript): void
}

export const RecordingRow = memo(function RecordingRow({
  line,
  readerParams,
  isActive,
  onActivate,
  onDelete,
}: RecordingRowProps) {
  const { t, locale } = useT(libraryPageWords)
  const { recording, period, date } = line
  const name = recording.fileName.trim().slice(0, MOST_CHARACTERS) || t('libraryUntitled')
  const note = noteOf(recording, t)
  const reach = { tabIndex: isActive ? 0 : -1, onFocus: () => onActivate(line.key) }

  return (
    <div className="group/row relative h-full rounded-row hover:bg-hover has-focus-visible:bg-hover">
      <Link
        to={recordingHref(recording.id)}
        state={readerParams}
        draggable={false}
        {...reach}
        className="-outline-offset-2! flex h-full items-center gap-3 rounded-row ps-3 pe-12"
      >
        <span className="min-w-0 flex-1">
          <span title={name} className="flex font-label">
            <bdi className="truncate">{name}</bdi>
          </span>
          {note && (
            <span className={cn('flex text-small', recording.status === 'failed' ? 'text-bad' : 'text-tx2')}>
              <bdi className="truncate">{note}</bdi>
            </span>
          )}
        </span>
        <RecordingChips recording={recording} />
        <span className={cn(FIGURE_CLASSES, '@3xl/page:block hidden w-22')}>
          {t('librarySource', { source: sourceOf(recording) })}
        </span>
        <span className={cn(FIGURE_CLASSES, 'w-15')}>
          {recording.duration > 0 && formatDurationSec(recording.duration)}
        </span>
        <span className={cn(FIGURE_CLASSES, 'w-18')}>
          {formatDate(date, period === 'month' ? 'day' : 'time', locale)}
        </span>
      </Link>
      <Button
        variant="ghost"
        size="icon-sm"
        title={t('libraryDelete')}
        aria-label={t('libraryDeleteNamed', { name })}
        aria-keyshortcuts="Delete"
        {...reach}
        onClick={() => onDelete(recording)}
        className="absolute end-2.5 top-3.75 opacity-0 group-hover/row:opacity-100 group-has-focus-visible/row:opacity-100"
      >
        <Trash2 />
      </Button>
    </div>
  )
})

function noteOf(recording: Transcript, t: Translator<typeof libraryPageWords>['t']): string | null {
  const { status, oneLinerSummary, isDesktopOnly } = recording
  if (status === 'failed') return t(isLocal(recording) ? 'libraryNotSynced' : 'libraryNotTranscribed')
  if (status === 'pending' || status === 'transcribing') return t('libraryBeingTranscribed')
  return oneLinerSummary || (isDesktopOnly ? t('libraryNeverSent') : null)
}
