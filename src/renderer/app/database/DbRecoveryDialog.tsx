import type { DbRecoveryNotice } from '@bridge/namespaces/app'
import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@renderer/components/ui/Dialog'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { hasFoundAll } from '@shared/salvage-report'
import { useEffect, useState } from 'react'
import { databaseWords } from './words'

/** The tables that mean something to a person, by what they call them. */
const TABLE_WORDS = [
  ['offline_pending_sync', 'dbRecoveryLocalRecordings'],
  ['meeting_sessions', 'dbRecoveryMeetings'],
  ['meeting_notes', 'dbRecoveryNotes'],
  ['cached_transcripts', 'dbRecoveryCloudRecordings'],
] as const

/** Shows what was saved of a damaged database, at every start until it is closed. */
export default function DbRecoveryDialog() {
  const { t } = useT(databaseWords)
  const [notice, setNotice] = useState<DbRecoveryNotice | null>(null)
  useEffect(() => {
    desktop.app.getDbRecoveryNotice().then(setNotice, logFailure('[Database] the recovery notice could not be read:'))
  }, [])
  if (!notice) return null

  function close() {
    setNotice(null)
    desktop.app.clearDbRecoveryNotice().catch(logFailure('[Database] the recovery notice could not be cleared:'))
  }

  const outcome = outcomeOf(notice)
  return (
    <Dialog open onOpenChange={close}>
      <DialogContent hideClose onInteractOutside={(event) => event.preventDefault()}>
        <DialogHeader>
          <DialogTitle>{t(outcome === 'Nothing' ? 'dbRecoveryTitleNothing' : 'dbRecoveryTitle')}</DialogTitle>
          <DialogDescription>
            {t(`dbRecovery${outcome}`)} {t('dbRecoveryUntouched')}
          </DialogDescription>
        </DialogHeader>
        <WhatWasSaved tables={notice.tables} />
        <p className="text-small text-tx3">
          {t(outcome === 'All' ? 'dbRecoveryBackup' : 'dbRecoveryBackupForGood')}
          <span dir="ltr" className="wrap-anywhere block select-all text-tx2">
            {notice.backupPath}
          </span>
        </p>
        <DialogFooter>
          <DialogClose asChild>
            <Button variant="main">{t('dbRecoveryContinue')}</Button>
          </DialogClose>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

function WhatWasSaved({ tables }: Pick<DbRecoveryNotice, 'tables'>) {
  const { t } = useT(databaseWords)
  return (
    <dl className="rounded-row bg-fill px-4 py-2 empty:hidden">
      {TABLE_WORDS.map(([name, word]) => {
        const table = tables.find((each) => each.table === name)
        if (!table?.copied && !table?.readError) return null
        return (
          <div key={name} className="flex flex-wrap justify-between gap-x-4 py-1">
            <dt>{t(word)}</dt>
            <dd className={cn('text-end tabular-nums', table.readError ? 'text-warn' : 'text-tx2')}>
              {t(table.readError ? 'dbRecoverySavedInPart' : 'dbRecoverySaved', { count: table.copied })}
            </dd>
          </div>
        )
      })}
    </dl>
  )
}

function outcomeOf(notice: DbRecoveryNotice) {
  // A copy that was cut off has saved more than it got round to counting.
  if (!notice.salvageComplete) return 'Part'
  if (notice.rowsCopied === 0) return 'Nothing'
  return hasFoundAll(notice) ? 'All' : 'Part'
}
