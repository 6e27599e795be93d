import { CHIP_CLASSES, CollectionChip } from '@renderer/components/page/CollectionChip'
import { cn } from '@renderer/components/ui/cn'
import { SyncStatusBadge } from '@renderer/components/ui/SyncStatusBadge'
import { useT } from '@renderer/lib/i18n'
import type { Transcript } from '@renderer/lib/library/entries'
import { Laptop } from 'lucide-react'
import { libraryPageWords } from './words'

const MOST_COLLECTIONS = 2

/** Its collections, and where it lives when that is special. */
export function RecordingChips({ recording: { projects, isDesktopOnly, syncTransient } }: { recording: Transcript }) {
  const { t } = useT(libraryPageWords)
  return (
    <span className="flex gap-1.5 empty:hidden">
      {projects?.slice(0, MOST_COLLECTIONS).map((collection) => (
        <CollectionChip key={collection.id} collection={collection} />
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
