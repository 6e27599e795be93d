import {
  carriesRecordings,
  type RecordingsDrag,
  readRecordingsDrag,
} from '@renderer/components/collections/recordings-drag'
import { cn } from '@renderer/components/ui/cn'
import { collectionSwatch, SWATCH_CLASS } from '@renderer/lib/collections/colors'
import { liveCollections } from '@renderer/lib/collections/lists'
import { useCollectionActions, useCollections, useLocalCollectionActions } from '@renderer/lib/collections/queries'
import { useT } from '@renderer/lib/i18n'
import { collectionHref } from '@renderer/lib/navigation/paths'
import { PLACES } from '@renderer/lib/navigation/places'
import { notify } from '@renderer/lib/notify'
import type { Collection } from '@shared/cloud/collections'
import { type DragEvent, useState } from 'react'
import { Link } from 'react-router'
import { frameWords } from '../words'
import type { SidebarItemId } from './active-item'
import { NavLine } from './NavLine'

export function SidebarCollections({ active }: { active: SidebarItemId | null }) {
  const { t } = useT(frameWords)
  const collections = liveCollections(useCollections().collections)
  if (collections.length === 0) return null

  return (
    <>
      <Link
        to={PLACES.collections.href}
        data-nav="collections"
        aria-current={active === 'collections' ? 'page' : undefined}
        className="-outline-offset-2! mt-2 flex rail:hidden h-7 shrink-0 items-center rounded-control px-2.5 text-note text-tx3 hover:text-tx aria-[current]:bg-here aria-[current]:text-tx"
      >
        {t('v2ShellCollections')}
      </Link>
      {collections.map((collection) => (
        <CollectionLine
          key={collection.id}
          collection={collection}
          isCurrent={active === `collection:${collection.id}`}
        />
      ))}
    </>
  )
}

/** Recordings can be dropped on it, from any list. */
function CollectionLine({ collection, isCurrent }: { collection: Collection; isCurrent: boolean }) {
  const { isOver, ...dropHandlers } = useRecordingsDrop(collection)
  return (
    <div {...dropHandlers} className={cn('rounded-control', isOver && 'bg-accbg inset-ring inset-ring-acctx')}>
      <NavLine
        id={`collection:${collection.id}`}
        href={collectionHref(collection.id)}
        isCurrent={isCurrent}
        label={collection.name}
        lead={
          <span
            className={cn('ms-1 me-1.25 size-1.75 shrink-0 rounded-[2px]', SWATCH_CLASS[collectionSwatch(collection)])}
          />
        }
      />
    </div>
  )
}

function useRecordingsDrop({ id, name }: Collection) {
  const { t } = useT(frameWords)
  const { addRecordings } = useCollectionActions()
  const local = useLocalCollectionActions()
  const [isOver, setIsOver] = useState(false)

  async function file({ fromId, mediaIds, stagingIds }: RecordingsDrag) {
    if (fromId === id) return
    const results = await Promise.allSettled([
      mediaIds.length > 0 && addRecordings(id, mediaIds),
      stagingIds.length > 0 && local.add(id, stagingIds),
    ])
    const failure = results.find((result) => result.status === 'rejected')
    if (!failure)
      return void notify('success', t('sidebarDropped', { count: mediaIds.length + stagingIds.length, name }))
    console.warn('[sidebar] not all recordings were filed:', failure.reason)
    notify('error', t('sidebarDropFailed', { name }))
  }

  return {
    isOver,
    onDragOver(event: DragEvent) {
      if (!carriesRecordings(event)) return
      event.preventDefault()
      event.dataTransfer.dropEffect = 'copy'
      setIsOver(true)
    },
    onDragLeave: () => setIsOver(false),
    onDrop(event: DragEvent) {
      setIsOver(false)
      const drag = readRecordingsDrag(event)
      if (!drag) return
      event.preventDefault()
      void file(drag)
    },
  }
}
