import { cn } from '@renderer/components/ui/cn'
import { type CollectionSwatch, collectionSwatch, SWATCH_CLASS } from '@renderer/lib/collections/colors'
import type { CollectionLabel } from '@shared/cloud/collections'

const TINT_CLASS: Record<CollectionSwatch, string> = {
  blue: 'bg-ct-blue',
  amber: 'bg-ct-amber',
  rose: 'bg-ct-rose',
  lime: 'bg-ct-lime',
  emerald: 'bg-ct-emerald',
  slate: 'bg-ct-slate',
}

export const CHIP_CLASSES = 'flex h-6 max-w-40 shrink-0 items-center gap-1.5 rounded-chip px-2 text-small'

/** Of a button that looks like a chip still to come. */
export const ADD_CHIP_CLASSES = cn(
  CHIP_CLASSES,
  'max-w-none border border-line2 border-dashed text-tx2 hover:text-tx aria-expanded:text-tx',
)

export function CollectionChip({ collection }: { collection: Omit<CollectionLabel, 'slug'> }) {
  const swatch = collectionSwatch(collection)
  return (
    <span className={cn(CHIP_CLASSES, TINT_CLASS[swatch])}>
      <span className={cn('size-2 shrink-0 rounded-[2px]', SWATCH_CLASS[swatch])} />
      <bdi className="truncate">{collection.name}</bdi>
    </span>
  )
}
