/*
 * Shows the recoverable recordings in groups by date and lets the user recover or discard several
 * at once. The selection is kept as row keys, and what the bulk buttons act on is worked out
 * afresh in each render from the rows that are idle. Discarding goes through one shared dialog,
 * whether it starts from the selection or from the bar for test recordings; recovering starts at
 * once. Each control that removes itself hands the focus to the section around the list.
 */
import { Button } from '@renderer/components/ui/Button'
import { Collapsible, CollapsibleContent, CollapsibleTrigger } from '@renderer/components/ui/Collapsible'
import { ConfirmDialog } from '@renderer/components/ui/ConfirmDialog'
import { IconButton } from '@renderer/components/ui/IconButton'
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { useT } from '@renderer/lib/i18n'
import { formatBytes } from '@renderer/lib/progress/sizes'
import { isBusy, useRecoveryStates } from '@renderer/lib/recovery/row-states'
import { useNow } from '@renderer/lib/use-now'
import { discardRows, recoverRows } from '@renderer/meeting/recovery/recover'
import type { Recoverable } from '@renderer/meeting/recovery/recoverables'
import { recoveryWords } from '@renderer/meeting/recovery/words'
import { MINUTE } from '@shared/time/durations'
import { ChevronDown, X } from 'lucide-react'
import { useRef, useState } from 'react'
import { groupRowsByDate } from './date-groups'
import { RecoverRow } from './RecoverRow'
import { selectTestRecordings, TEST_RECORDING } from './row-texts'
import { recoverWords } from './words'

export function RecoverList({ rows }: { rows: Recoverable[] }) {
  const { t } = useT(recoverWords)
  const recovery = useT(recoveryWords)
  // One moment serves the whole list, so a row's heading and its own date text are measured
  // against the same time.
  const now = useNow(MINUTE)
  const states = useRecoveryStates()
  const list = useRef<HTMLElement>(null)
  // Keys may outlive their rows here: a recording that is gone from the rows keeps its key, which
  // does no harm because the set is only read against the current rows.
  const [selectedKeys, setSelectedKeys] = useState<ReadonlySet<string>>(new Set())
  // The rows are copied into the question when it is asked, so the number in the dialog and the
  // recordings discarded on confirming are the same ones. Closing changes only the open flag,
  // which keeps the count in the texts from dropping to zero while the dialog goes away.
  const [question, setQuestion] = useState({ isOpen: false, rows: [] as Recoverable[] })
  // A row that is being worked on is left out of every bulk action. With three rows selected and
  // one of them busy, the bar counts two and its buttons act on those two.
  const idleRows = rows.filter(({ rowKey }) => !isBusy(states[rowKey]))
  const selected = idleRows.filter(({ rowKey }) => selectedKeys.has(rowKey))
  const tests = selectTestRecordings(idleRows)

  function select(key: string, isSelected: boolean) {
    // A new set is made because React compares state by identity; changing the old one in place
    // would not draw the list again.
    const keys = new Set(selectedKeys)
    if (isSelected) keys.add(key)
    else keys.delete(key)
    setSelectedKeys(keys)
  }

  /** The pressed button goes away, and the focus must not be lost with it. */
  function focusList() {
    // This works because the section has a tab index of -1, which lets code focus it without
    // adding a tab stop. The scroll is held so that the page does not jump to the top of the list.
    list.current?.focus({ preventScroll: true })
  }

  function askToDiscard(rows: Recoverable[]) {
    setQuestion({ isOpen: true, rows })
  }

  function clearSelection() {
    setSelectedKeys(new Set())
    focusList()
  }

  // The return comes after all the hooks, which must run in the same order in each render, even
  // when the list becomes empty.
  if (rows.length === 0) return null
  return (
    <section
      ref={list}
      tabIndex={-1}
      aria-label={recovery.t('meetingRecoveryRegion', { count: rows.length })}
      className="flex flex-col gap-4 outline-none"
    >
      {tests.length > 0 && <SmartDiscardBar count={tests.length} onDiscard={() => askToDiscard(tests)} />}
      {selected.length > 0 && (
        <div className="sticky top-1 z-10 flex flex-wrap items-center gap-2 rounded-row bg-pop p-2 ps-3.5 shadow-elev2 inset-ring inset-ring-line2">
          <span role="status" className="me-auto font-label tabular-nums">
            {t('recoverSelected', { count: selected.length })}
          </span>
          <Button
            size="sm"
            onClick={() => {
              // Clearing first takes the bar away and moves the focus. The call after it still
              // gets the full selection, because that array belongs to this render and does not
              // change with the state.
              clearSelection()
              void recoverRows(selected)
            }}
          >
            {t('recoverSelectedRecover')}
          </Button>
          <Button size="sm" variant="ghost" onClick={() => askToDiscard(selected)}>
            {t('recoverSelectedDiscard')}
          </Button>
          <IconButton size="sm" label={t('recoverClearSelection')} onClick={clearSelection}>
            <X />
          </IconButton>
        </div>
      )}
      {groupRowsByDate(rows, now).map(({ id, label, rows }) => (
        <Collapsible key={id} defaultOpen>
          <h2>
            <CollapsibleTrigger className="group/heading flex items-center gap-2 rounded-chip py-1 pe-2 font-strong">
              <ChevronDown className="me-1.5 size-4 text-tx3 transition-transform group-data-[state=closed]/heading:-rotate-90 rtl:group-data-[state=closed]/heading:rotate-90" />
              {t(label)}
              <span className="font-text text-small text-tx3 tabular-nums">{rows.length}</span>
            </CollapsibleTrigger>
          </h2>
          <CollapsibleContent asChild>
            <ul aria-label={t(label)}>
              {rows.map((row) => (
                <RecoverRow
                  key={row.rowKey}
                  row={row}
                  now={now}
                  isSelected={selectedKeys.has(row.rowKey)}
                  isSelecting={selected.length > 0}
                  onSelect={(isSelected) => select(row.rowKey, isSelected)}
                  onAct={focusList}
                />
              ))}
            </ul>
          </CollapsibleContent>
        </Collapsible>
      ))}
      <ConfirmDialog
        open={question.isOpen}
        onOpenChange={(isOpen) => setQuestion({ ...question, isOpen })}
        variant="destructive"
        title={t('recoverDiscardManyTitle', { count: question.rows.length })}
        description={t('recoverDiscardManyBody', { count: question.rows.length })}
        confirmText={t('recoverDiscardCount', { count: question.rows.length })}
        onConfirm={() => {
          // The whole selection is dropped, also when the question was about test recordings, so
          // no discarded row stays marked.
          setSelectedKeys(new Set())
          void discardRows(question.rows)
        }}
        onCloseAutoFocus={(event) => {
          // The default return of focus is stopped because the button that opened the dialog may
          // have gone with its bar.
          event.preventDefault()
          focusList()
        }}
      />
    </section>
  )
}

function SmartDiscardBar({ count, onDiscard }: { count: number; onDiscard(): void }) {
  const { t } = useT(recoverWords)
  // The limits in the sentence come from the same constant that is exported beside the
  // test-recording selection, so the text needs no numbers of its own.
  const limits = { seconds: TEST_RECORDING.seconds, size: formatBytes(TEST_RECORDING.bytes) }
  return (
    <NotificationBanner
      intent="warning"
      title={t('recoverTestRecordingsFound', { count, ...limits })}
      action={{ label: t('recoverDiscardCount', { count }), onClick: onDiscard }}
    />
  )
}
