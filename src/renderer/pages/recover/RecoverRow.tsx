/*
 * Draws one recoverable recording: its name, why it was left behind, its facts, a piece of its
 * transcript and the buttons that act on it. The kind of the row picks the texts and colours from
 * a table and also decides where the transcript is looked for. The transcript is read through a
 * cached query after the row is first drawn, so the snippet and the number of speakers may appear
 * later than the rest. Selection belongs to the parent; the row only reports changes.
 */
import { CopyButton } from '@renderer/components/markdown/CopyButton'
import { RecoveryActions } from '@renderer/components/meeting/banners/recovery/RecoveryActions'
import { Badge } from '@renderer/components/ui/Badge'
import { Checkbox } from '@renderer/components/ui/Checkbox'
import { cn } from '@renderer/components/ui/cn'
import { formatDate } from '@renderer/lib/dates'
import { desktop } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { joinLine } from '@renderer/lib/progress/progress-line'
import { formatBytes } from '@renderer/lib/progress/sizes'
import type { RecoverableKind } from '@renderer/lib/recovery/presence'
import { isBusy, useRecoveryStates } from '@renderer/lib/recovery/row-states'
import { formatOrphanDurationLabel } from '@renderer/meeting/recovery/duration'
import type { Recoverable } from '@renderer/meeting/recovery/recoverables'
import { recoveryWords } from '@renderer/meeting/recovery/words'
import type { SavedTurn } from '@renderer/meeting/save/input'
import { readTurns } from '@renderer/meeting/save/row-input'
import { useQuery } from '@tanstack/react-query'
import { NotebookPen, Users } from 'lucide-react'
import { buildTranscriptSnippet, countDistinctSpeakers, humanizeRecordedAt, shortSessionId } from './row-texts'
import { recoverWords } from './words'

/** What happened, and what it is called for short. */
const KINDS = {
  indexeddb: {
    why: 'recoverWhyBrowserBackup',
    label: 'recoverKindBrowserBackup',
    chip: 'bg-voice-1/10 text-voice-1 inset-ring-voice-1/30',
  },
  'disk-active': {
    why: 'recoverWhyMidRecordingCrash',
    label: 'recoverKindMidRecordingCrash',
    chip: 'bg-voice-6/10 text-voice-6 inset-ring-voice-6/30',
  },
  'disk-completed': {
    why: 'recoverWhyNotUploaded',
    label: 'recoverKindNotUploaded',
    chip: 'bg-voice-4/10 text-voice-4 inset-ring-voice-4/30',
  },
  'sqlite-queue': {
    why: 'recoverWhyStuckSave',
    label: 'recoverKindStuckSave',
    chip: 'bg-voice-3/10 text-voice-3 inset-ring-voice-3/30',
  },
} as const satisfies Record<RecoverableKind, object>

/**
 * The row holds no selection of its own: the parent passes the state in and gets each change back
 * through the callback.
 */
interface RecoverRowProps {
  row: Recoverable
  /**
   * In milliseconds, and passed in so that all rows describe their dates against one moment.
   */
  now: number
  isSelected: boolean
  /** Another row is selected, so all boxes show. */
  isSelecting: boolean
  onSelect(isSelected: boolean): void
  /**
   * Passed on to the action buttons, so that the parent can take care of the focus when a pressed
   * button goes away.
   */
  onAct(): void
}

export function RecoverRow({ row, now, isSelected, isSelecting, onSelect, onAct }: RecoverRowProps) {
  const words = useT(recoverWords)
  const { t } = words
  const recovery = useT(recoveryWords)
  // A row on which nothing has been started may have no entry here, which is why the state is read
  // with optional chaining below.
  const state = useRecoveryStates((states) => states[row.rowKey])
  const { snippet, speakerCount } = useHeardWords(row)
  const { createdAtMs, estimatedDurationSec, sizeBytes, sessionId } = row
  // The table is checked against the full set of kinds, so a new kind without texts and colours
  // fails to compile instead of reaching this lookup.
  const { why, label, chip } = KINDS[row.kind]
  // An empty title counts as no title, which a nullish check would let through. Only a browser
  // backup carries a file name to fall back on; a row of another kind with the title '' is shown
  // as untitled.
  const title = row.title || (row.kind === 'indexeddb' ? row.backup.filename : recovery.t('meetingRecoveryUntitled'))
  // Duration and size are compared with null and not tested for truth, so a size of 0 bytes is
  // still formatted and shown. Facts that do not apply are passed as false in their place.
  const facts = joinLine(
    humanizeRecordedAt(createdAtMs, words, now),
    estimatedDurationSec !== null && formatOrphanDurationLabel(estimatedDurationSec),
    sizeBytes !== null && formatBytes(sizeBytes),
    row.kind === 'sqlite-queue' && t('recoverSaveStatus', { status: row.save.status }),
  )

  // The checkbox is hidden by opacity and not removed, so it can still be reached with the
  // keyboard and shows itself on focus or hover. Its handler compares with true because a checkbox
  // may also report an indeterminate state. While the row is recovering, the line of facts gives
  // way to a progress text in the same live region, so screen readers hear the change.
  return (
    <li
      aria-label={title}
      className={cn(
        'group/row -mx-3 flex items-start gap-3 rounded-row px-3 py-3 hover:bg-hover',
        isSelected && 'bg-here',
      )}
    >
      <Checkbox
        aria-label={t('recoverSelect', { name: title })}
        checked={isSelected}
        disabled={isBusy(state)}
        onCheckedChange={(checked) => onSelect(checked === true)}
        className={cn(
          'mt-0.5',
          !isSelecting &&
            'opacity-0 focus-visible:opacity-100 group-focus-within/row:opacity-100 group-hover/row:opacity-100',
        )}
      />
      <div className="flex min-w-0 flex-1 flex-wrap items-start gap-x-3 gap-y-2">
        <div className="flex min-w-0 flex-1 basis-56 flex-col gap-1">
          <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
            <p className="wrap-anywhere me-1 font-label">
              <bdi>{title}</bdi>
            </p>
            <Badge variant="outline" className={chip}>
              {t(label)}
            </Badge>
            {row.hasNotes && (
              <Badge variant="secondary">
                <NotebookPen className="size-3" />
                {t('recoverHasNotes')}
              </Badge>
            )}
            {speakerCount > 1 && (
              <Badge variant="secondary">
                <Users className="size-3" />
                {t('recoverSpeakers', { count: speakerCount })}
              </Badge>
            )}
          </div>
          <p className="text-small">{t(why)}</p>
          <p
            aria-live="polite"
            title={formatDate(createdAtMs, 'full', words.locale)}
            className="text-small text-tx2 tabular-nums"
          >
            {state?.type === 'recovering' ? recovery.t('meetingRecoveryWorking') : facts}
          </p>
          {snippet && (
            <p className="line-clamp-2 text-pretty text-small text-tx2">
              <bdi>{snippet}</bdi>
            </p>
          )}
          <div className="flex items-center gap-0.5 text-note text-tx3">
            <bdi title={sessionId}>{shortSessionId(sessionId)}</bdi>
            <CopyButton content={sessionId} tooltip={t('recoverCopyId')} />
          </div>
        </div>
        <RecoveryActions row={row} title={title} onAct={onAct} />
      </div>
    </li>
  )
}

/** What this computer kept of the live transcript. The cloud is not asked, so that it learns nothing of a local one. */
function useHeardWords(row: Recoverable): { snippet: string | null; speakerCount: number } {
  // The result is kept under the row key and does not go stale, so scrolling or regrouping does
  // not read the transcript again. A failed read is not repeated: the words are an extra, and the
  // row works without them.
  const { data } = useQuery({
    queryKey: ['recoverable-words', row.rowKey],
    queryFn: async () => {
      // One read feeds both results, so the snippet and the speaker count describe the same turns.
      const turns = await readHeardTurns(row)
      return { snippet: buildTranscriptSnippet(turns), speakerCount: countDistinctSpeakers(turns) }
    },
    staleTime: Number.POSITIVE_INFINITY,
    retry: false,
  })
  // Loading and failure look alike to the caller: no snippet, and a count of 0, which hides the
  // speaker badge because that needs more than one.
  return data ?? { snippet: null, speakerCount: 0 }
}

/**
 * Looks in up to three places and stops at the first that has turns: the transcript in a queued
 * save, the turns stored on this computer, then the segments of a browser backup.
 */
async function readHeardTurns(row: Recoverable): Promise<Pick<SavedTurn, 'text' | 'speaker'>[]> {
  // Only a queued save carries its transcript with it. Other kinds start with an empty list and so
  // go straight on to the stored turns.
  const saved = row.kind === 'sqlite-queue' ? readTurns(row.save.transcript_json) : []
  if (saved.length > 0) return saved
  const turns = readTurns(await desktop.transcript.loadTurns(row.meetingSessionId))
  // The backup is the last resort and exists for one kind only. For the others an empty list is a
  // valid answer and not an error.
  return turns.length === 0 && row.kind === 'indexeddb' ? row.backup.segments : turns
}
