import { Checkbox } from '@renderer/components/ui/Checkbox'
import { cn } from '@renderer/components/ui/cn'
import { useT } from '@renderer/lib/i18n'
import { libraryRowWords } from './words'

interface DayHeadingProps {
  title: string
  /** A smaller second part, such as a date. */
  sub?: string
  /** The first heading of a list has less room above it. */
  first?: boolean
  checked?: boolean | 'indeterminate'
  /** With it, the heading has a box for all of its rows. */
  onToggle?(isOn: boolean): void
}

export function DayHeading({ title, sub, first, checked = false, onToggle }: DayHeadingProps) {
  const { t } = useT(libraryRowWords)
  const group = sub ? `${title} ${sub}` : title
  return (
    <div className={cn('group/row flex h-full items-center gap-3 px-3 pb-1.5', first ? 'pt-1' : 'pt-4.5')}>
      {onToggle && (
        <Checkbox
          checked={checked}
          aria-label={t('v2LibrarySelectGroup', { group })}
          // A day that is ticked in part gets fully ticked.
          onCheckedChange={() => onToggle(checked !== true)}
          className={cn(!checked && 'opacity-0 focus-visible:opacity-100 group-hover/row:opacity-100')}
        />
      )}
      <h2 className="flex min-w-0 items-baseline gap-2.5 font-strong">
        <span className="truncate">{title}</span>
        {sub && <span className="shrink-0 font-text text-small text-tx3 tabular-nums">{sub}</span>}
      </h2>
    </div>
  )
}

/** In the place of rows that are still loading. */
export function SkeletonRows({ count = 7 }: { count?: number }) {
  return (
    <div aria-hidden className="animate-placeholder overflow-hidden pt-11">
      {Array.from({ length: count }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the rows are all alike
        <div key={index} className="flex h-14.5 items-center gap-3 px-3">
          <span className="size-4.5 shrink-0 rounded-[5px] bg-fill" />
          <span className="h-3.5 rounded-chip bg-fill" style={{ width: `${30 + ((index * 17) % 25)}%` }} />
          <span className="ms-auto h-3 w-12 rounded-chip bg-fill" />
          <span className="h-3 w-14 rounded-chip bg-fill" />
        </div>
      ))}
    </div>
  )
}
