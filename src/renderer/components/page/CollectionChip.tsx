import { cn } from '@renderer/components/ui/cn'
import { type ColoredCollection, collectionSwatch, SWATCH_CLASS, TINT_CLASS } from '@renderer/lib/collections/colors'
import type { CollectionLabel } from '@shared/cloud/collections'

export const CHIP_CLASSES = 'flex h-6 max-w-40 shrink-0 items-center gap-1.5 rounded-chip px-2 text-small'

/** Of a button that looks like a chip still to come. */
export const ADD_CHIP_CLASSES = cn(
  CHIP_CLASSES,
  'max-w-none border border-line2 border-dashed text-tx2 hover:text-tx aria-expanded:text-tx',
)

/** The square before a name. A neutral one belongs to no collection. */
export function CollectionDot({ collection }: { collection: ColoredCollection | null | undefined }) {
  const colour = collection ? SWATCH_CLASS[collectionSwatch(collection)] : 'bg-line2'
  return <span className={cn('size-2 shrink-0 rounded-[2px]', colour)} />
}

export function CollectionChip({ collection }: { collection: Omit<CollectionLabel, 'slug'> }) {
  return (
    <span className={cn(CHIP_CLASSES, TINT_CLASS[collectionSwatch(collection)])}>
      <CollectionDot collection={collection} />
      <bdi className="truncate">{collection.name}</bdi>
    </span>
  )
}
