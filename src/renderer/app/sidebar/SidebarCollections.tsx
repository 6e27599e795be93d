import { cn } from '@renderer/components/ui/cn'
import { collectionSwatch, SWATCH_CLASS } from '@renderer/lib/collections/colors'
import { liveCollections } from '@renderer/lib/collections/lists'
import { useCollections } from '@renderer/lib/collections/queries'
import { useT } from '@renderer/lib/i18n'
import { PLACES } from '@renderer/lib/navigation/places'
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
        <NavLine
          key={collection.id}
          id={`collection:${collection.id}`}
          href={`/collections/${encodeURIComponent(collection.id)}`}
          isCurrent={active === `collection:${collection.id}`}
          label={collection.name}
          lead={
            <span
              className={cn(
                'ms-1 me-1.25 size-1.75 shrink-0 rounded-[2px]',
                SWATCH_CLASS[collectionSwatch(collection)],
              )}
            />
          }
        />
      ))}
    </>
  )
}
