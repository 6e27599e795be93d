import { Skeleton } from '@renderer/components/ui/Skeleton'
import { commonWords, useT } from '@renderer/lib/i18n'

const NAME_WIDTHS = ['w-56', 'w-40', 'w-64', 'w-48', 'w-60', 'w-44']

export function RowPlaceholders() {
  const { t } = useT(commonWords)
  return (
    <div role="status" aria-label={t('loading')} className="overflow-hidden pt-11">
      {NAME_WIDTHS.map((width) => (
        <div key={width} className="flex h-14.5 flex-col justify-center gap-2">
          <Skeleton className={width} />
          <Skeleton className="h-3 w-2/5" />
        </div>
      ))}
    </div>
  )
}
