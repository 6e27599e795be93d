import { cn } from '@renderer/components/ui/cn'
import { SyncStatusBadge } from '@renderer/components/ui/SyncStatusBadge'
import { type CollectionSwatch, collectionSwatch, SWATCH_CLASS } from '@renderer/lib/collections/colors'
import { useT } from '@renderer/lib/i18n'
import type { Transcript } from '@renderer/lib/library/entries'
import { Laptop } from 'lucide-react'
import { libraryPageWords } from './words'

const CHIP_CLASSES = 'flex h-6 max-w-40 shrink-0 items-center gap-1.5 rounded-chip px-2 text-small'
const MOST_COLLECTIONS = 2

const TINT_CLASS: Record<CollectionSwatch, string> = {
  blue: 'bg-ct-blue',
  amber: 'bg-ct-amber',
  rose: 'bg-ct-rose',
  lime: 'bg-ct-lime',
  emerald: 'bg-ct-emerald',
  slate: 'bg-ct-slate',
}

/** Its collections, and where it lives when that is special. */
export function RecordingChips({ recording: { projects, isDesktopOnly, syncTransient } }: { recording: Transcript }) {
  const { t } = useT(libraryPageWords)
  return (
    <span className="flex gap-1.5 empty:hidden">
      {projects?.slice(0, MOST_COLLECTIONS).map((collection) => (
        <span key={collection.id} className={cn(CHIP_CLASSES, TINT_CLASS[collectionSwatch(collection)])}>
          <span className={cn('size-2 shrink-0 rounded-[2px]', SWATCH_CLASS[collectionSwatch(collection)])} />
          <bdi className="truncate">{collection.name}</bdi>
        </span>
      ))}
      {syncTransient && <SyncStatusBadge level="local" transient={syncTransient} />}
      {isDesktopOnly && (
        <span className={cn(CHIP_CLASSES, 'inset-ring inset-ring-line2 text-tx2')}>
          <Laptop className="size-3.5" />
          <span className="truncate">{t('libraryThisComputer')}</span>
        </span>
      )}
    </span>
  )
}
