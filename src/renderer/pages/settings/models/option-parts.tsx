/** The small pieces of a model's row. */
import { Badge } from '@renderer/components/ui/Badge'
import { cn } from '@renderer/components/ui/cn'
import { Tooltip, TooltipContent, TooltipTrigger } from '@renderer/components/ui/Tooltip'
import { useT } from '@renderer/lib/i18n'
import { Check } from 'lucide-react'
import type { ReactNode } from 'react'
import type { LocalModelOption } from './option'
import { modelWords } from './words'

/** Shared by the rows and the column names above them. In a narrow card the figures move under the words. */
export const OPTION_COLUMNS =
  'grid grid-cols-[minmax(0,1fr)_auto] gap-x-4 @2xl/models:grid-cols-[minmax(0,1fr)_auto_7rem]'
export const STAT_COLUMNS =
  'flex grid-cols-[6.75rem_4.5rem_3.75rem] flex-wrap gap-x-4 @2xl/models:grid @2xl/models:gap-x-2'

/** The label shows only where no column name stands above it. */
export function Stat({ label, children }: { label: string; children?: ReactNode }) {
  if (!children) return <div className="@max-2xl/models:hidden" />
  return (
    <div>
      <dt className="text-note text-tx3 @2xl/models:sr-only">{label}</dt>
      <dd className="flex h-5 items-center whitespace-nowrap text-small text-tx2 tabular-nums">{children}</dd>
    </div>
  )
}

export function AccuracyDots({ count }: { count: number }) {
  const { t } = useT(modelWords)
  return (
    <span role="img" aria-label={t('v2LocalAccuracyOf', { count })} className="flex gap-0.75">
      {[1, 2, 3, 4, 5].map((dot) => (
        <span key={dot} className={cn('size-1.5 rounded-round', dot <= count ? 'bg-tx2' : 'bg-line2')} />
      ))}
    </span>
  )
}

/** How well a model runs on this computer. */
export function FitBadge({ fit: { verdict, reason } }: Pick<LocalModelOption, 'fit'>) {
  const { t } = useT(modelWords)
  const isSure = reason !== 'accelerator_unknown'
  const variant = verdict === 'wont_fit' ? 'destructive' : verdict === 'fits' && isSure ? 'success' : 'warning'
  return (
    <Tooltip>
      <TooltipTrigger asChild tabIndex={0}>
        <Badge variant={variant} data-fit={verdict}>
          {t('localFit', { reason })}
        </Badge>
      </TooltipTrigger>
      <TooltipContent>{t('localFitReason', { reason })}</TooltipContent>
    </Tooltip>
  )
}

export function ReadyChip() {
  const { t } = useT(modelWords)
  return (
    <span className="inline-flex items-center gap-1.5 text-ok text-small">
      <Check className="size-3.5" />
      {t('v2SettingsLocalModelReady')}
    </span>
  )
}
