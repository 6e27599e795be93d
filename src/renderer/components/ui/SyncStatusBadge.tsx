/*
 * Shows in one pill how much is synced or what the sync is doing. A transient state, when there is
 * one, takes the place of the level; the result is looked up in a table that gives the label and
 * the dot. The same state goes into `data-state`, where tests can read it.
 */
import { type MessageKey, useT } from '@renderer/lib/i18n'
import { TriangleAlert } from 'lucide-react'
import { cn } from './cn'
import { kitWords } from './words'

/**
 * The lasting setting, shown when nothing else is going on.
 */
type SyncLevel = 'local' | 'text' | 'audio' | 'everything'
/**
 * Passing conditions, which hide the level while they last.
 */
type SyncTransient = 'syncing' | 'pending' | 'waiting' | 'failed'

/**
 * `satisfies` demands an entry for every level and transient and checks the labels against
 * `kitWords`. A null `dotClasses` draws the warning triangle instead of a dot.
 */
const SYNC_STATUS_BADGE_STATES = {
  local: { label: 'syncBadgeLocal', dotClasses: 'bg-c-amber' },
  text: { label: 'syncBadgeText', dotClasses: 'bg-c-blue' },
  audio: { label: 'syncBadgeAudio', dotClasses: 'bg-voice-5' },
  everything: { label: 'syncBadgeEverything', dotClasses: 'bg-ok' },
  syncing: { label: 'syncBadgeSyncing', dotClasses: 'animate-breathe bg-acc2' },
  pending: { label: 'syncBadgePending', dotClasses: 'bg-c-slate' },
  waiting: { label: 'syncBadgeWaiting', dotClasses: 'bg-warn' },
  failed: { label: 'syncBadgeFailed', dotClasses: null },
} satisfies Record<SyncLevel | SyncTransient, { label: MessageKey<typeof kitWords>; dotClasses: string | null }>

interface SyncStatusBadgeProps {
  level: SyncLevel
  /** Work in progress, or its failure, shows in place of the level. */
  transient?: SyncTransient | null
  className?: string
}

export function SyncStatusBadge({ level, transient, className }: SyncStatusBadgeProps) {
  const { t } = useT(kitWords)
  // Null and undefined both fall back to the level. `everything` with `failed` gives `failed`: red
  // text and a triangle.
  const state = transient ?? level
  const { label, dotClasses } = SYNC_STATUS_BADGE_STATES[state]
  // `role="img"` makes the pill one object to screen readers, so its name comes from `aria-label`
  // and not from the text inside.
  return (
    <span
      role="img"
      title={t(label)}
      aria-label={t(label)}
      data-testid="sync-status-badge"
      data-state={state}
      className={cn(
        'inline-flex h-6 shrink-0 items-center gap-1.5 whitespace-nowrap rounded-round bg-muted ps-2 pe-2.5 font-label text-note',
        state === 'failed' ? 'text-bad' : 'text-tx',
        className,
      )}
    >
      {dotClasses ? (
        <span className={cn('size-1.75 rounded-round', dotClasses)} />
      ) : (
        <TriangleAlert className="size-3.5" />
      )}
      {t(label)}
    </span>
  )
}
