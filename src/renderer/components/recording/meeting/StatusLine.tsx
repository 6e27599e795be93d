/*
 * Renders one line of status text with a sign in front, where the tone picks both the sign and the
 * text colour.
 */
import { cn } from '@renderer/components/ui/cn'
import { Check, Info, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'

const SIGNS = {
  ok: <Check className="size-3.5 text-ok" />,
  warn: <TriangleAlert className="size-3.5 text-warn" />,
  rec: <span className="size-2 animate-breathe rounded-round bg-rec" />,
  info: <Info className="size-3.5" />,
}

/**
 * Derived from the signs, so a new tone needs only an entry there. The sign is hidden from screen
 * readers; the words must carry the meaning.
 */
type StatusTone = keyof typeof SIGNS

export function StatusLine({ tone = 'info', children }: { tone?: StatusTone; children: ReactNode }) {
  return (
    <p data-tone={tone} className={cn('flex gap-2 text-small', tone === 'warn' ? 'text-tx' : 'text-tx2')}>
      <span aria-hidden className="grid h-lh w-3.5 shrink-0 place-items-center">
        {SIGNS[tone]}
      </span>
      <span className="wrap-anywhere text-pretty">{children}</span>
    </p>
  )
}
