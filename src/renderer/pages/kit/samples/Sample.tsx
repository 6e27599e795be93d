import { cn } from '@renderer/components/ui/cn'
import { type MessageKey, useT } from '@renderer/lib/i18n'
import type { ReactNode } from 'react'
import { kitPageWords } from '../words'

interface SampleProps {
  caption: MessageKey<typeof kitPageWords>
  /** One under the other, in place of side by side. */
  stacked?: boolean
  children: ReactNode
}

export function Sample({ caption, stacked = false, children }: SampleProps) {
  const { t } = useT(kitPageWords)
  return (
    <section className="break-inside-avoid pb-6">
      <h2 className="mb-2.5 text-note text-tx3">{t(caption)}</h2>
      <div className={cn('flex gap-2', stacked ? 'flex-col' : 'flex-wrap items-center')}>{children}</div>
    </section>
  )
}
