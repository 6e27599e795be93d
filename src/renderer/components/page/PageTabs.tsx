import type { ReactNode } from 'react'
import { Link } from 'react-router'

/** The strip at the top of a place that has several pages. */
export function PageTabs({ end, children }: { end?: ReactNode; children: ReactNode }) {
  return (
    <header className="flex min-h-13.5 flex-wrap items-end justify-between gap-x-6 gap-y-2 border-line border-b px-gutter pt-2">
      <nav className="flex gap-6">{children}</nav>
      {end}
    </header>
  )
}

export function PageTab({ to, isCurrent, children }: { to: string; isCurrent: boolean; children: ReactNode }) {
  return (
    <Link
      to={to}
      aria-current={isCurrent ? 'page' : undefined}
      className="relative flex h-10 items-center rounded-mark font-label text-tx2 after:absolute after:inset-x-0 after:bottom-0 after:h-0.5 after:rounded-round hover:text-tx aria-[current]:text-tx aria-[current]:after:bg-acc2"
    >
      {children}
    </Link>
  )
}
