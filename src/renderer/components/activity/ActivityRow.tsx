/*
 * Draws one activity item as a list row with its icon, title, state, progress and actions. An item
 * with children draws them below itself through the same memoised `ActivityRow`, marked as
 * members, and hands them its own `onLeave`. A click on the title runs the item's handler and then
 * leaves the panel, while an action button runs its action and leaves the panel open.
 */
import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { IconButton } from '@renderer/components/ui/IconButton'
import { ProgressBar } from '@renderer/components/ui/ProgressBar'
import { type ActivityAction, type ActivityItem, isFinished } from '@renderer/lib/activity/items'
import { formatRelativeAge } from '@renderer/lib/activity/texts'
import { useNow } from '@renderer/lib/use-now'
import { MINUTE } from '@shared/time/durations'
import { type LucideIcon, Pause, Play, RotateCw, X } from 'lucide-react'
import { type MouseEvent, memo, useId } from 'react'
import { iconFor } from './icon-for'

/**
 * Looked up by `item.status`, so a new status needs its tone here.
 */
const ICON_TONES = {
  active: 'text-tx2',
  waiting: 'text-tx2',
  success: 'text-ok',
  stopped: 'text-tx2',
  failed: 'text-bad',
}

/** No bar is drawn shorter, so that one at its very start can be seen. */
const LEAST_FILL_CLASS = '*:min-w-[5%]'

interface ActivityRowProps {
  /**
   * The memo compares items as JSON, which leaves functions out. A new `onClick` or `run` with
   * otherwise equal data does not redraw the row, so these must not rely on anything that the
   * item's data does not show.
   */
  item: ActivityItem
  /** The row leads somewhere else. */
  onLeave(): void
  /**
   * Set for rows inside another item: smaller text, and an icon that is invisible but keeps its
   * space, so the titles line up. The memo does not compare it, so it must stay the same for as
   * long as the row lives.
   */
  isMember?: boolean
}

/** The list is made anew on every beat of any job. A row is redrawn only when what it shows has changed. */
export const ActivityRow = memo(
  Row,
  (before, after) => before.onLeave === after.onLeave && JSON.stringify(before.item) === JSON.stringify(after.item),
)

function Row({ item, onLeave, isMember = false }: ActivityRowProps) {
  // Names the progress bar and describes the action buttons, so that the 'Cancel' of one row can
  // be told from that of the next.
  const titleId = useId()
  const Icon = iconFor(item)
  const { title, stage, subtitle, warning, progress, onClick } = item
  const titleClasses = cn('flex w-full', isMember ? 'text-small' : 'font-label')
  const name = (
    <bdi id={titleId} className="truncate">
      {title}
    </bdi>
  )
  // Reached only when the item has an `onClick`, as the title is a button only then.
  const open = () => {
    onClick?.()
    onLeave()
  }

  // The title button's `after:inset-0` spreads over the whole `relative` box, so a click anywhere
  // in it opens the item. For that the button itself must not be positioned. The action buttons
  // are `relative` and come later, which keeps them on top, and the bar lets the pointer through.
  // `stage` wins over `subtitle`, and the age is added only to a finished item with a known time
  // and no children.
  return (
    <li data-activity={item.id} data-status={item.status}>
      <div
        className={cn(
          'relative flex items-start gap-3 rounded-row ps-3 pe-1.5 transition-colors',
          isMember ? 'py-1.5' : 'py-2.5',
          onClick && 'hover:bg-hover',
        )}
      >
        <Icon className={cn('mt-0.5', ICON_TONES[item.status], isMember && 'invisible')} />
        <div className="min-w-0 flex-1">
          {onClick ? (
            <button
              type="button"
              title={title}
              onClick={open}
              className={cn(titleClasses, 'rounded-mark after:absolute after:inset-0')}
            >
              {name}
            </button>
          ) : (
            <div className={titleClasses}>{name}</div>
          )}
          <p className="wrap-anywhere line-clamp-3 text-small text-tx2 tabular-nums empty:hidden">
            {stage ?? subtitle}
            {isFinished(item) && item.updatedAt > 0 && !item.children && <Age since={item.updatedAt} />}
          </p>
          {warning && <p className="text-small text-warn">{warning}</p>}
          {(item.indeterminate || progress !== undefined) && (
            <ProgressBar
              aria-labelledby={titleId}
              value={progress}
              className={cn('pointer-events-none mt-2', LEAST_FILL_CLASS)}
            />
          )}
        </div>
        <ActionButtons actions={item.actions ?? []} describedBy={titleId} showsLabels={Boolean(item.children)} />
      </div>
      {item.children && (
        <ul className="-mt-1 pb-1">
          {item.children.map((member) => (
            <ActivityRow key={member.id} item={member} onLeave={onLeave} isMember />
          ))}
        </ul>
      )}
    </li>
  )
}

/**
 * Reads the clock here and not in `Row`, so that a tick redraws this one span.
 */
function Age({ since }: { since: number }) {
  const now = useNow(MINUTE)
  return <span className="ms-1.5 inline-block text-tx3">{formatRelativeAge(now - since)}</span>
}

/** The other kinds are spelled out. */
const ACTION_ICONS: Partial<Record<ActivityAction['kind'], LucideIcon>> = {
  cancel: X,
  dismiss: X,
  retry: RotateCw,
  pause: Pause,
  resume: Play,
}

interface ActionButtonsProps {
  actions: ActivityAction[]
  /** The element that names what the buttons act on. */
  describedBy: string
  /**
   * True for an item with children, whose buttons then show their text even where an icon exists.
   */
  showsLabels: boolean
}

/**
 * The kind is also the React key, so an item must not have two actions of one kind.
 */
function ActionButtons({ actions, describedBy, showsLabels }: ActionButtonsProps) {
  return (
    <div className="relative -my-1 flex min-w-7 shrink-0 gap-0.5">
      {actions.map(({ kind, label, run }) => {
        // Undefined for a kind without an icon, which then gets a button with text.
        const Icon = ACTION_ICONS[kind]
        const press = (event: MouseEvent<HTMLElement>) => {
          // The button may go with its row, and must not take the focus with it.
          event.currentTarget.closest<HTMLElement>('[role=dialog]')?.focus()
          // Comes after the focus has moved, because a button already taken out of the document
          // would find no dialog above it.
          run()
        }
        // `as const` keeps 'sm' a literal type, which both kinds of button accept as their size.
        const shared = {
          size: 'sm',
          onClick: press,
          'aria-describedby': describedBy,
          'data-testid': `activity-action-${kind}`,
        } as const
        return Icon && !showsLabels ? (
          <IconButton key={kind} label={label} {...shared}>
            <Icon className="size-3.5" />
          </IconButton>
        ) : (
          <Button key={kind} {...shared}>
            {label}
          </Button>
        )
      })}
    </div>
  )
}
