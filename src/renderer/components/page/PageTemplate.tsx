import { cn } from '@renderer/components/ui/cn'
import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { type PageAccent, PageIcon } from './PageIcon'

const WIDTHS = {
  narrow: 'max-w-225',
  wider: 'max-w-295 min-[1760px]:max-w-330',
  full: 'max-w-420',
  /** Four columns of cards. */
  board: 'max-w-640',
  window: '',
}

interface PageTemplateProps {
  title: string
  /** One short line of status. */
  subtitle?: ReactNode
  actions?: ReactNode
  icon?: LucideIcon
  accent?: PageAccent
  maxWidth?: keyof typeof WIDTHS
  /** For a page that draws its own header. */
  noHeader?: boolean
  /** For a page that scrolls by itself, such as a long list: it gets the rest of the height as a flex column. */
  fillsHeight?: boolean
  children?: ReactNode
}

/** The scrollbar's 10 px are a part of the page's edge. So the content stays under the title, whether it scrolls or not. */
const BESIDE_SCROLLBAR = 'w-[calc(100%-2*var(--qv-gutter)+10px)] pe-[calc(var(--qv-gutter)-10px)]'

/** A page inside the frame: a header that stays, and the content under it. */
export function PageTemplate({
  maxWidth = 'full',
  noHeader = false,
  fillsHeight = false,
  children,
  ...header
}: PageTemplateProps) {
  const column = cn('mx-auto box-content w-[calc(100%-2*var(--qv-gutter))] px-gutter', WIDTHS[maxWidth])
  return (
    <div className={cn('relative flex min-h-0 flex-1 flex-col', fillsHeight && 'low:min-h-120')}>
      {!noHeader && <PageHeader {...header} className={column} />}
      {fillsHeight ? (
        <div className={cn(column, 'flex min-h-0 flex-1 flex-col')}>{children}</div>
      ) : (
        <div className="-mt-1 flex min-h-0 flex-1 flex-col overflow-y-auto pt-1 [scrollbar-gutter:stable]">
          <div className={cn(column, BESIDE_SCROLLBAR, 'flex-1 pb-8')}>{children}</div>
        </div>
      )}
    </div>
  )
}

type PageHeaderProps = Pick<PageTemplateProps, 'title' | 'subtitle' | 'actions' | 'icon' | 'accent'> & {
  className: string
}

function PageHeader({ title, subtitle, actions, icon, accent = 'orange', className }: PageHeaderProps) {
  return (
    <header
      className={cn(
        className,
        'flex flex-wrap items-center gap-x-4 gap-y-2 pt-7 pb-5 max-[1100px]:pt-5 max-[1100px]:pb-3.5',
      )}
    >
      {icon && <PageIcon icon={icon} accent={accent} />}
      <div className="min-w-0 flex-1 basis-40">
        {/* The padding keeps the clamp from cutting off Arabic letters, which reach below the line. */}
        <h1 tabIndex={-1} className="wrap-anywhere -mb-1 line-clamp-3 pb-1 font-strong text-title outline-none">
          <bdi>{title}</bdi>
        </h1>
        {subtitle && <p className="mt-0.75 text-tx2">{subtitle}</p>}
      </div>
      {actions && <div className="ms-auto flex shrink-0 items-center gap-2">{actions}</div>}
    </header>
  )
}
