import { Button } from '@renderer/components/ui/Button'
import { ConfirmDialog } from '@renderer/components/ui/ConfirmDialog'
import { Spinner } from '@renderer/components/ui/Spinner'
import { formatDate } from '@renderer/lib/dates'
import { useT } from '@renderer/lib/i18n'
import { joinLine } from '@renderer/lib/progress/progress-line'
import type { OrphanRoute } from '@renderer/lib/recovery/orphans/route'
import { discardRow, isBusy, isInLibrary, recoverRow, useRecoveryStates } from '@renderer/meeting/recovery/recover'
import type { Recoverable } from '@renderer/meeting/recovery/recoverables'
import { recoveryWords } from '@renderer/meeting/recovery/words'
import type { Seconds } from '@shared/time/durations'
import { useState } from 'react'

type Translate = ReturnType<typeof useT<typeof recoveryWords>>['t']

export function RecoveryRow({ row, onAct }: { row: Recoverable; onAct(): void }) {
  const { t, locale } = useT(recoveryWords)
  const state = useRecoveryStates((states) => states[row.id])
  const [isAsking, setAsking] = useState(false)
  const title = row.title || t('meetingRecoveryUntitled')
  const facts = joinLine(
    formatDate(row.createdAt, 'full', locale),
    row.durationSec !== undefined && formatOrphanDurationLabel(row.durationSec, t),
    row.kind === 'save' && t(isInLibrary(row) ? 'meetingRecoveryNotesStuck' : 'meetingRecoverySaveStuck'),
  )

  function recover(route?: OrphanRoute) {
    onAct()
    void recoverRow(row, route)
  }

  function discard() {
    onAct()
    void discardRow(row)
  }

  return (
    <li aria-label={title} className="flex flex-wrap items-center gap-x-3 gap-y-1.5 py-2">
      <div className="min-w-0 flex-1 basis-40">
        <p className="truncate font-label" title={title}>
          <bdi>{title}</bdi>
        </p>
        <p className="text-small text-tx2 tabular-nums">
          {state?.type === 'recovering' ? t('meetingRecoveryWorking') : facts}
        </p>
      </div>
      {isBusy(state) ? (
        <Spinner className="me-1 text-tx2" />
      ) : (
        <div className="flex gap-2">
          {state?.type !== 'choosing' && (
            <Button size="sm" onClick={() => recover()}>
              {t(isInLibrary(row) ? 'meetingRecoveryWriteNotes' : 'meetingRecoveryRecover')}
            </Button>
          )}
          <Button size="sm" variant="ghost" onClick={isInLibrary(row) ? discard : () => setAsking(true)}>
            {t(isInLibrary(row) ? 'meetingRecoveryKeepWithoutNotes' : 'meetingRecoveryDiscard')}
          </Button>
        </div>
      )}
      {state?.type === 'choosing' && <OrphanRouteChoice onChoose={recover} />}
      {state?.type === 'failed' && <p className="basis-full text-bad text-small">{state.problem}</p>}
      <ConfirmDialog
        open={isAsking}
        onOpenChange={setAsking}
        variant="destructive"
        title={t('meetingRecoveryDiscardTitle')}
        description={t('meetingRecoveryDiscardBody', { title })}
        confirmText={t('meetingRecoveryDiscard')}
        onConfirm={() => void discardRow(row)}
        onCloseAutoFocus={(event) => {
          event.preventDefault()
          onAct()
        }}
      />
    </li>
  )
}

export function OrphanRouteChoice({ onChoose }: { onChoose(route: OrphanRoute): void }) {
  const { t } = useT(recoveryWords)
  return (
    <fieldset aria-label={t('meetingRecoveryWhere')} className="flex basis-full flex-wrap items-center gap-2">
      <span className="me-auto text-small text-tx2">{t('meetingRecoveryWhere')}</span>
      <Button size="sm" autoFocus onClick={() => onChoose('local')}>
        {t('meetingRecoveryOnThisComputer')}
      </Button>
      <Button size="sm" onClick={() => onChoose('cloud')}>
        {t('meetingRecoveryInCloud')}
      </Button>
    </fieldset>
  )
}

export function formatOrphanDurationLabel(duration: Seconds, t: Translate): string {
  const total = Math.max(0, Math.floor(duration))
  const [minutes, seconds] = [Math.floor(total / 60), total % 60]
  return minutes > 0
    ? t('meetingRecoveryDurationMinSec', { minutes, seconds })
    : t('meetingRecoveryDurationSec', { seconds })
}
