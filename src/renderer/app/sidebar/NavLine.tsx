import { cn } from '@renderer/components/ui/cn'
import { Tooltip, TooltipContent, TooltipTrigger } from '@renderer/components/ui/Tooltip'
import { directionOf, useT } from '@renderer/lib/i18n'
import type { LucideIcon } from 'lucide-react'
import { type ComponentProps, type ReactNode, use, useState } from 'react'
import { Link } from 'react-router'
import { frameWords } from '../words'
import type { SidebarItemId } from './active-item'
import { RailContext } from './use-rail'

const LINE_CLASSES = [
  'group/line flex min-h-8 w-full shrink-0 items-center gap-2.5 rounded-control px-2.5 py-1 text-start text-tx2 in-data-short:min-h-7.25',
  '-outline-offset-2! transition-colors not-in-data-hover-paused:hover:bg-hover',
]
const HERE_CLASSES = 'bg-here! font-label text-tx'

const COUNT_TONES = {
  muted: 'text-tx3 group-aria-[current]/line:text-tx2',
  ai: 'font-strong text-aitx group-aria-[current]/line:text-tx',
  attention: 'font-strong text-warn group-aria-[current]/line:text-tx',
}

interface NavLineBodyProps {
  label: string
  icon?: LucideIcon
  /** In the icon's place. */
  lead?: ReactNode
  /** Nothing is shown for 0. */
  count?: number
  tone?: keyof typeof COUNT_TONES
  /** Read out in place of the bare number, and shown when the pointer is on it. */
  countLabel?: string
  hint?: string
}

interface NavLineProps extends NavLineBodyProps {
  id: SidebarItemId
  href: string
  isCurrent: boolean
}

export function NavLine({ id, href, isCurrent, ...body }: NavLineProps) {
  return (
    <RailTooltip label={body.label}>
      <Link
        to={href}
        data-nav={id}
        draggable={false}
        aria-current={isCurrent ? 'page' : undefined}
        className={cn(LINE_CLASSES, isCurrent && HERE_CLASSES)}
      >
        <NavLineBody {...body} />
      </Link>
    </RailTooltip>
  )
}

type NavButtonProps = Pick<NavLineBodyProps, 'label' | 'icon'> & ComponentProps<'button'> & { isCurrent?: boolean }

/** A line that acts, instead of leading to a page. */
export function NavButton({ label, icon, isCurrent, className, ...props }: NavButtonProps) {
  return (
    <RailTooltip label={label}>
      <button
        type="button"
        aria-current={isCurrent ? 'page' : undefined}
        className={cn(LINE_CLASSES, isCurrent && HERE_CLASSES, className)}
        {...props}
      >
        <NavLineBody label={label} icon={icon} />
      </button>
    </RailTooltip>
  )
}

/** Names a line while only its icon shows. */
function RailTooltip({ label, children }: { label: string; children: ReactNode }) {
  const { lang } = useT(frameWords)
  const isRail = use(RailContext)
  const [isOpen, setIsOpen] = useState(false)
  return (
    <Tooltip open={isRail && isOpen} onOpenChange={(open) => setIsOpen(isRail && open)}>
      <TooltipTrigger asChild>{children}</TooltipTrigger>
      <TooltipContent hideArrow side={directionOf(lang) === 'rtl' ? 'left' : 'right'} sideOffset={6}>
        {label}
      </TooltipContent>
    </Tooltip>
  )
}

function NavLineBody({ label, icon: Icon, lead, count, tone = 'muted', countLabel, hint }: NavLineBodyProps) {
  const { number } = useT(frameWords)
  return (
    <>
      {lead ?? (Icon && <Icon className="text-tx3 group-aria-[current]/line:text-acctx" />)}
      <bdi
        className={cn('rail:sr-only', Icon ? 'wrap-anywhere line-clamp-2 leading-tight' : 'truncate')}
        onPointerEnter={showWholeTextIfCut}
      >
        {label}
      </bdi>
      {count ? (
        <span
          aria-hidden={Boolean(countLabel)}
          title={countLabel}
          className={cn('rail:sr-only ms-auto text-note tabular-nums', COUNT_TONES[tone])}
        >
          {number(count)}
        </span>
      ) : (
        hint && (
          // One that does not fit wraps out of sight.
          <span className="rail:sr-only flex h-[1lh] min-w-0 flex-1 flex-wrap justify-end overflow-hidden whitespace-nowrap font-text text-note text-tx3 before:h-full before:w-0 group-aria-[current]/line:text-tx2">
            {hint}
          </span>
        )
      )}
      {Boolean(count) && countLabel && <span className="sr-only">{countLabel}</span>}
    </>
  )
}

function showWholeTextIfCut({ currentTarget: label }: { currentTarget: HTMLElement }): void {
  label.title =
    label.scrollWidth > label.clientWidth || label.scrollHeight > label.clientHeight ? label.textContent : ''
}
