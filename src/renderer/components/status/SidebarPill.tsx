import { cn } from '@renderer/components/ui/cn'
import { useT } from '@renderer/lib/i18n'
import type { ComponentProps, ReactNode } from 'react'
import { StatusDot, type StatusTone } from './StatusDot'

interface SidebarPillProps extends ComponentProps<'button'> {
  tone: StatusTone
  text: string
  /** A figure, a word or a bar after the text. */
  detail?: ReactNode
  /** How many more of its kind there are. */
  others?: number
  /** Small buttons at the end. */
  actions?: ReactNode
}

/** One line of status at the sidebar's foot. With `onClick` its text is a button, which takes the other properties. */
export function SidebarPill({ tone, text, detail, others = 0, actions, ...props }: SidebarPillProps) {
  const { t } = useT('desktop')
  const bodyClasses = 'flex h-full min-w-0 flex-1 items-center gap-2.5 rounded-control px-2.5 text-start'
  const body = (
    <>
      <StatusDot tone={tone} className="mx-1" />
      <bdi title={props.title ?? text} className="me-auto truncate">
        {text}
      </bdi>
      {others > 0 && (
        <bdi dir="ltr" className="font-strong text-note text-tx3">
          {t('statusOthers', { count: others })}
        </bdi>
      )}
      {detail && <span className="shrink-0 text-note text-tx3 tabular-nums">{detail}</span>}
    </>
  )

  return (
    <div className="flex h-8 shrink-0 items-center text-small text-tx2 in-data-short:h-7.25">
      {props.onClick ? (
        <button
          type="button"
          {...props}
          className={cn(bodyClasses, '-outline-offset-2! transition-colors hover:bg-hover aria-expanded:bg-here')}
        >
          {body}
        </button>
      ) : (
        <div className={bodyClasses}>{body}</div>
      )}
      {actions && <div className="flex shrink-0 items-center gap-0.5 *:-outline-offset-2!">{actions}</div>}
    </div>
  )
}
