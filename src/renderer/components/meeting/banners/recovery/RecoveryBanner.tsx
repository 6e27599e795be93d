import { useFocusAfter } from '@renderer/components/page/use-focus-after'
import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { IconButton } from '@renderer/components/ui/IconButton'
import { formatDate } from '@renderer/lib/dates'
import { useT } from '@renderer/lib/i18n'
import { isTyping } from '@renderer/lib/keys'
import { focusPage, isFocusInOverlay } from '@renderer/lib/navigation/page-focus'
import { joinLine } from '@renderer/lib/progress/progress-line'
import { useRecoveryStates } from '@renderer/lib/recovery/row-states'
import { isInLibrary } from '@renderer/lib/recovery/scan'
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { formatOrphanDurationLabel } from '@renderer/meeting/recovery/duration'
import type { Recoverable } from '@renderer/meeting/recovery/recoverables'
import { useRecoverables } from '@renderer/meeting/recovery/use-recoverables'
import { recoveryWords } from '@renderer/meeting/recovery/words'
import { CircleAlert, X } from 'lucide-react'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { create } from 'zustand'
import { RecoveryActions } from './RecoveryActions'

const COLLAPSED_ROWS = 5

/** Offers what a crash or a failed save left behind. With `isStaying` it is what the page is about, and can't be hidden. */
export function RecoveryBanner({ isStaying = false }: { isStaying?: boolean }) {
  const rows = useRecoverables().rows ?? []
  const [isHidden, setHidden] = useState(false)
  return (
    <div aria-live="polite">
      {rows.length > 0 && !isHidden && <Panel rows={rows} onHide={isStaying ? undefined : () => setHidden(true)} />}
    </div>
  )
}

/** By the keys of their rows. */
const useHiddenOnHome = create<{ keys: string[] }>(() => ({ keys: [] }))
onSignOutCleanup(() => useHiddenOnHome.setState({ keys: [] }))

/** Offers what was interrupted. Only its own button and Escape put it away, until the next start or interruption. */
export function HomeRecoveryBanner() {
  const { keys } = useHiddenOnHome()
  const found = useRecoverables().rows ?? []
  const rows = found.filter((row) => !isInLibrary(row) && !keys.includes(row.rowKey))
  const hide = () => useHiddenOnHome.setState({ keys: [...keys, ...rows.map(({ rowKey }) => rowKey)] })
  return <div aria-live="polite">{rows.length > 0 && <Panel rows={rows} onHide={hide} staysOnPress />}</div>
}

interface PanelProps {
  rows: Recoverable[]
  onHide?(): void
  /** A press beside it leaves it where it is. */
  staysOnPress?: boolean
}

function Panel({ rows, onHide, staysOnPress = false }: PanelProps) {
  const { t } = useT(recoveryWords)
  const [isExpanded, setExpanded] = useState(false)
  const panel = useRef<HTMLElement>(null)
  const count = rows.length
  const interrupted = rows.filter((row) => !isInLibrary(row)).length
  const isSafe = !rows.some(({ hasGaps }) => hasGaps)

  useDismissal(panel, { staysOnPress, hide: onHide })
  useFocusAfter()

  return (
    <section
      ref={panel}
      tabIndex={-1}
      aria-label={t('meetingRecoveryRegion', { count })}
      className="mb-5 flex flex-col rounded-row bg-warnbg pb-1.5 outline-none"
    >
      <header className="flex items-start gap-3 ps-3.5 pe-3 pt-3.5 pb-1">
        <CircleAlert aria-hidden className="mt-0.5 shrink-0 text-warn" />
        <div className="min-w-0 flex-1">
          {/* Nothing interrupted the meeting that the page is about. */}
          {onHide && (
            <h2 className="font-strong">
              {interrupted > 0
                ? t('meetingRecoveryHeader', { count: interrupted })
                : t('meetingRecoveryNotesHeader', { count })}
            </h2>
          )}
          {isSafe && (
            <p className={cn(onHide ? 'text-small text-tx2' : 'font-strong')}>
              {t(interrupted > 0 ? 'meetingRecoverySafe' : 'meetingRecoveryNotesSafe')}
            </p>
          )}
        </div>
        {onHide && (
          <IconButton size="sm" label={t('meetingRecoveryHide')} className="-mt-1" onClick={onHide}>
            <X />
          </IconButton>
        )}
      </header>
      <ul className="ps-11 pe-3">
        {(isExpanded ? rows : rows.slice(0, COLLAPSED_ROWS)).map((row) => (
          // Its buttons go away, and the focus must not be lost with them.
          <RecoveryRow key={row.rowKey} row={row} onAct={() => (panel.current ? panel.current.focus() : focusPage())} />
        ))}
      </ul>
      {count > COLLAPSED_ROWS && (
        <Button
          variant="link"
          size="sm"
          aria-expanded={isExpanded}
          className="my-2 ms-11 self-start"
          onClick={() => setExpanded(!isExpanded)}
        >
          {isExpanded ? t('meetingRecoveryShowLess') : t('meetingRecoveryShowAll', { count })}
        </Button>
      )}
    </section>
  )
}

/**
 * On the document, which hears Escape before the page does on the window, and would go back. A press outside counts
 * when it is released: the page moves up, and would take from under the pointer what was meant.
 */
function useDismissal(
  panel: { current: HTMLElement | null },
  { hide, staysOnPress }: { hide?: () => void; staysOnPress: boolean },
): void {
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    if (!hide || event.key !== 'Escape' || event.defaultPrevented || isTyping(event) || isFocusInOverlay()) return
    event.preventDefault()
    hide()
  })
  const onClick = useEffectEvent(({ target }: MouseEvent) => {
    if (!staysOnPress && target instanceof Node && !panel.current?.contains(target) && !isFocusInOverlay()) hide?.()
  })
  useEffect(() => {
    const listening = new AbortController()
    document.addEventListener('keydown', onKeyDown, { signal: listening.signal })
    document.addEventListener('click', onClick, { capture: true, signal: listening.signal })
    return () => listening.abort()
  }, [])
}

function RecoveryRow({ row, onAct }: { row: Recoverable; onAct(): void }) {
  const { t, locale } = useT(recoveryWords)
  const isRecovering = useRecoveryStates((states) => states[row.rowKey]?.type === 'recovering')
  const title = row.title || t('meetingRecoveryUntitled')
  const facts = joinLine(
    formatDate(row.createdAtMs, 'full', locale),
    row.estimatedDurationSec !== null && !row.hasGaps && formatOrphanDurationLabel(row.estimatedDurationSec),
    row.kind === 'sqlite-queue' && t(isInLibrary(row) ? 'meetingRecoveryNotesStuck' : 'meetingRecoverySaveStuck'),
  )
  return (
    <li aria-label={title} className="flex flex-wrap items-center gap-x-3 gap-y-1.5 py-2">
      <div className="min-w-0 flex-1 basis-40">
        <p className="flex min-w-0 font-label" title={title}>
          <bdi className="truncate">{title}</bdi>
        </p>
        <p className="text-small text-tx2 tabular-nums">{isRecovering ? t('meetingRecoveryWorking') : facts}</p>
      </div>
      <RecoveryActions row={row} title={title} onAct={onAct} />
    </li>
  )
}
