/*
 * Draws the buttons for one recoverable recording and passes each press on to recoverRow,
 * keepBackup or discardRow. Nothing here waits for their results: the outcome comes back through
 * the shared row states, which decide between the spinner, the buttons, the choice of a route and
 * the text of a problem. Only whether the discard question is open is kept in the component.
 */
import { Button } from '@renderer/components/ui/Button'
import { ConfirmDialog } from '@renderer/components/ui/ConfirmDialog'
import { Spinner } from '@renderer/components/ui/Spinner'
import { useT } from '@renderer/lib/i18n'
import type { OrphanRoute } from '@renderer/lib/recovery/orphans/route'
import { isBusy, useRecoveryStates } from '@renderer/lib/recovery/row-states'
import { isInLibrary } from '@renderer/lib/recovery/scan'
import { discardRow, keepBackup, recoverRow } from '@renderer/meeting/recovery/recover'
import type { Recoverable } from '@renderer/meeting/recovery/recoverables'
import { recoveryWords } from '@renderer/meeting/recovery/words'
import { useState } from 'react'

interface RecoveryActionsProps {
  row: Recoverable
  /** As the row shows it. */
  title: string
  /** The pressed button goes away: place the focus. */
  onAct(): void
}

/** What can be done with one recording, and what came of it. To stand at the end of a row that wraps. */
export function RecoveryActions({ row, title, onAct }: RecoveryActionsProps) {
  const { t } = useT(recoveryWords)
  // A row that has no entry yet gives undefined, hence the optional chaining below.
  const state = useRecoveryStates((states) => states[row.rowKey])
  const [isAsking, setAsking] = useState(false)

  // The Recover button passes no route. If the row then turns to choosing, that button goes away
  // and OrphanRouteChoice calls this again with the chosen route.
  function recover(route?: OrphanRoute) {
    onAct()
    void recoverRow(row, route)
  }

  function keep() {
    onAct()
    void keepBackup(row)
  }

  // Runs without a question, and only for a row in the library, where the button speaks of keeping
  // the recording without notes. Other rows go through the dialog.
  function discard() {
    onAct()
    void discardRow(row)
  }

  return (
    <>
      {isBusy(state) ? (
        <Spinner className="me-1 text-tx2" />
      ) : (
        <div className="flex gap-2">
          {state?.type !== 'choosing' && (
            <Button size="sm" onClick={() => recover()}>
              {t(isInLibrary(row) ? 'meetingRecoveryWriteNotes' : 'meetingRecoveryRecover')}
            </Button>
          )}
          {row.kind === 'indexeddb' && (
            <Button size="sm" variant="ghost" onClick={keep}>
              {t('meetingRecoveryKeepAnyway')}
            </Button>
          )}
          <Button size="sm" variant="ghost" onClick={isInLibrary(row) ? discard : () => setAsking(true)}>
            {t(isInLibrary(row) ? 'meetingRecoveryKeepWithoutNotes' : 'meetingRecoveryDiscard')}
          </Button>
        </div>
      )}
      {state?.type === 'choosing' && <OrphanRouteChoice onChoose={recover} />}
      {state?.type === 'failed' && (
        <p role="alert" className="basis-full text-bad text-small">
          {state.problem}
        </p>
      )}
      <ConfirmDialog
        open={isAsking}
        onOpenChange={setAsking}
        variant="destructive"
        title={t('meetingRecoveryDiscardTitle')}
        description={t('meetingRecoveryDiscardBody', { title })}
        confirmText={t('meetingRecoveryDiscard')}
        onConfirm={() => void discardRow(row)}
        onCloseAutoFocus={(event) => {
          // Keeps the dialog from placing the focus itself. onAct does it however the dialog
          // closes, which is why onConfirm calls discardRow alone.
          event.preventDefault()
          onAct()
        }}
      />
    </>
  )
}

/**
 * The first choice takes the focus, because the Recover button that led here is gone by then.
 * Enter therefore picks this computer.
 */
function OrphanRouteChoice({ onChoose }: { onChoose(route: OrphanRoute): void }) {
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
