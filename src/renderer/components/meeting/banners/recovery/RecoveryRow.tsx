import { formatDate } from '@renderer/lib/dates'
import { useT } from '@renderer/lib/i18n'
import { joinLine } from '@renderer/lib/progress/progress-line'
import { isInLibrary } from '@renderer/lib/recovery/scan'
import { formatOrphanDurationLabel } from '@renderer/meeting/recovery/duration'
import { useRecoveryStates } from '@renderer/meeting/recovery/recover'
import type { Recoverable } from '@renderer/meeting/recovery/recoverables'
import { recoveryWords } from '@renderer/meeting/recovery/words'
import { RecoveryActions } from './RecoveryActions'

export function RecoveryRow({ row, onAct }: { row: Recoverable; onAct(): void }) {
  const { t, locale } = useT(recoveryWords)
  const isRecovering = useRecoveryStates((states) => states[row.rowKey]?.type === 'recovering')
  const title = row.title || t('meetingRecoveryUntitled')
  const facts = joinLine(
    formatDate(row.createdAtMs, 'full', locale),
    row.estimatedDurationSec !== null && formatOrphanDurationLabel(row.estimatedDurationSec),
    row.kind === 'sqlite-queue' && t(isInLibrary(row) ? 'meetingRecoveryNotesStuck' : 'meetingRecoverySaveStuck'),
  )
  return (
    <li aria-label={title} className="flex flex-wrap items-center gap-x-3 gap-y-1.5 py-2">
      <div className="min-w-0 flex-1 basis-40">
        <p className="truncate font-label" title={title}>
          <bdi>{title}</bdi>
        </p>
        <p className="text-small text-tx2 tabular-nums">{isRecovering ? t('meetingRecoveryWorking') : facts}</p>
      </div>
      <RecoveryActions row={row} onAct={onAct} />
    </li>
  )
}
