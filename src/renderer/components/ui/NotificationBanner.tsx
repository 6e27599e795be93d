/*
 * Shows a notice as one row: icon, title with an optional body, then an optional action and an
 * optional dismiss button. `intent` looks up the fill, the icon and its colour in one table and
 * also picks the ARIA role. The banner keeps no state, so the caller removes it when `onDismiss`
 * fires.
 */
import { commonWords, useT } from '@renderer/lib/i18n'
import { CircleAlert, Info, type LucideIcon, TriangleAlert, X } from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import { Button } from './Button'
import { cn } from './cn'
import { IconButton } from './IconButton'

/**
 * A key added here widens `intent`, which takes its type from this table.
 */
const INTENTS = {
  info: { icon: Info, fillClasses: 'bg-muted', iconClasses: 'text-tx2' },
  warning: { icon: CircleAlert, fillClasses: 'bg-warnbg', iconClasses: 'text-warn' },
  error: { icon: TriangleAlert, fillClasses: 'bg-badbg', iconClasses: 'text-bad' },
}

/**
 * The div's own `title` is a plain string for the browser's hint, so it is left out to make room
 * for a `ReactNode`.
 */
interface NotificationBannerProps extends Omit<ComponentProps<'div'>, 'title' | 'children'> {
  intent: keyof typeof INTENTS
  /** A `strip` runs from edge to edge of the page. */
  variant?: 'card' | 'strip'
  title: ReactNode
  /**
   * With a body the title takes the heavier label weight; without one it stays plain.
   */
  body?: ReactNode
  /**
   * Replaces the intent's icon but keeps the intent's colour.
   */
  icon?: LucideIcon
  /**
   * `onClick` is called without the mouse event.
   */
  action?: { label: string; onClick: () => void; loading?: boolean }
  /**
   * Without it no dismiss button is drawn.
   */
  onDismiss?: () => void
}

/** A notice that stays where the matter is, with the way out beside it. */
export function NotificationBanner({
  intent,
  variant = 'card',
  title,
  body,
  icon: Icon = INTENTS[intent].icon,
  action,
  onDismiss,
  className,
  ...props
}: NotificationBannerProps) {
  const { t } = useT(commonWords)
  return (
    <div
      role={intent === 'error' ? 'alert' : 'status'}
      className={cn(
        'flex shrink-0 items-center gap-3 text-tx',
        variant === 'strip' ? 'min-h-11 px-gutter py-2' : 'min-h-12 rounded-row py-2.5 ps-3.5 pe-3',
        INTENTS[intent].fillClasses,
        className,
      )}
      {...props}
    >
      <Icon className={INTENTS[intent].iconClasses} />
      <div className="wrap-anywhere min-w-0 flex-1">
        <div className={body ? 'font-label' : undefined}>{title}</div>
        {body && <div className="text-small text-tx2">{body}</div>}
      </div>
      {action && (
        <Button size="sm" loading={action.loading} onClick={() => action.onClick()}>
          {action.label}
        </Button>
      )}
      {onDismiss && (
        <IconButton size="sm" label={t('dismiss')} onClick={onDismiss}>
          <X />
        </IconButton>
      )}
    </div>
  )
}
