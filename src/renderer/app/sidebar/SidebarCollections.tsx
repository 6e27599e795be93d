import {
  carriesRecordings,
  type RecordingsDrag,
  readRecordingsDrag,
} from '@renderer/components/collections/recordings-drag'
import { cn } from '@renderer/components/ui/cn'
import { collectionSwatch, SWATCH_CLASS } from '@renderer/lib/collections/colors'
import { liveCollections } from '@renderer/lib/collections/lists'
import { notifyFiled, useMixedFiling } from '@renderer/lib/collections/mixed-filing'
import { useCollections } from '@renderer/lib/collections/queries'
import { useT } from '@renderer/lib/i18n'
import { useHasRecordings } from '@renderer/lib/library/queries'
import { collectionHref } from '@renderer/lib/navigation/paths'
import { PLACES } from '@renderer/lib/navigation/places'
import { notify } from '@renderer/lib/notify'
import type { Collection } from '@shared/cloud/collections'
import { localIdOf } from '@shared/recordings/ids'
import { type DragEvent, use, useState } from 'react'
import { Link } from 'react-router'
import { frameWords } from '../words'
import type { SidebarItemId } from './active-item'
import { NavLine } from './NavLine'
import { RailContext } from './use-rail'

export function SidebarCollections({ active }: { active: SidebarItemId | null }) {
  const { t } = useT(frameWords)
  const collections = liveCollections(useCollections().collections)
  const hasRecordings = useHasRecordings()
  const isRail = use(RailContext)
  const { href, icon } = PLACES.collections
  const isCurrent = active === 'collections'
  const line = (
    <NavLine id="collections" href={href} icon={icon} label={t('v2ShellCollections')} isCurrent={isCurrent} />
  )
  // The first one is made there.
  if (collections.length === 0) return hasRecordings && line

  return (
    <>
      {isRail ? (
        line
      ) : (
        <Link
          to={href}
          data-nav="collections"
          aria-current={isCurrent ? 'page' : undefined}
          className="-outline-offset-2! mt-2 flex h-7 shrink-0 items-center rounded-control px-2.5 text-note text-tx3 hover:text-tx aria-[current]:bg-here aria-[current]:text-tx"
        >
          {t('v2ShellCollections')}
        </Link>
      )}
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
  const { addTo } = useMixedFiling()
  const [isOver, setIsOver] = useState(false)

  async function file({ fromId, mediaIds, stagingIds }: RecordingsDrag) {
    if (fromId === id) return
    const outcome = await addTo(id, [
      ...mediaIds.map((mediaId) => ({ transcriptId: null, mediaId, isShared: false })),
      ...stagingIds.map((stagingId) => ({ transcriptId: localIdOf(stagingId), mediaId: null, isShared: false })),
    ])
    if (!outcome.error) return notifyFiled(t('sidebarDropped', { count: outcome.done, name }), outcome)
    console.warn('[sidebar] not all recordings were filed:', outcome.error)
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
