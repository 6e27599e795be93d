import { cn } from '@renderer/components/ui/cn'
import { useT } from '@renderer/lib/i18n'
import type { ComponentProps, ReactNode } from 'react'
import { StatusDot, type StatusTone } from './StatusDot'
import { statusWords } from './words'

const BODY_CLASSES = 'block min-w-0 flex-1 rounded-control px-2.5 py-1.75 text-start in-data-short:py-1.25'

interface SidebarPillProps extends ComponentProps<'button'> {
  tone: StatusTone
  text: string
  /** A figure, a word or a short bar after the text. */
  detail?: ReactNode
  /** A second line. */
  below?: ReactNode
  /** How many more of its kind there are. */
  others?: number
  /** Small buttons at the end. */
  actions?: ReactNode
}

/** One line of status at the sidebar's foot. With `onClick` it is a button, which takes the other properties. */
export function SidebarPill({
  tone,
  text,
  title = text,
  detail,
  below,
  others = 0,
  actions,
  ...props
}: SidebarPillProps) {
  const { t } = useT(statusWords)
  const body = (
    <>
      <span title={title} className="flex min-h-lh items-center gap-2 *:shrink-0">
        <StatusDot tone={tone} className="ms-1 me-1.5 rail:me-0" />
        <bdi className="rail:sr-only line-clamp-2 min-w-0 shrink!">{text}</bdi>
        <span className="rail:sr-only ms-auto flex items-center gap-2 text-note text-tx3 tabular-nums empty:hidden">
          {others > 0 && <bdi dir="ltr">{t('statusOthers', { count: others })}</bdi>}
          {detail}
        </span>
      </span>
      {below && <span className="rail:sr-only block truncate ps-6.5 text-note text-tx3">{below}</span>}
    </>
  )

  return (
    <div className="flex shrink-0 items-center text-small text-tx2">
      {props.onClick ? (
        <button
          type="button"
          {...props}
          className={cn(BODY_CLASSES, '-outline-offset-2! transition-colors hover:bg-hover aria-expanded:bg-here')}
        >
          {body}
        </button>
      ) : (
        <div className={BODY_CLASSES}>{body}</div>
      )}
      {actions && <div className="flex rail:hidden shrink-0 items-center *:-outline-offset-2!">{actions}</div>}
    </div>
  )
}
