import { getEffectiveUiLanguage } from '@renderer/lib/i18n'
import { type Collection, collectionNameKey } from '@shared/cloud/collections'

/** Neither archived nor in the trash. */
export function liveCollections(collections: readonly Collection[]): Collection[] {
  return collections.filter(({ archived_at, deleted_at }) => !archived_at && !deleted_at)
}

/** The latest activity first, and one without any last. */
export function sortCollections(collections: readonly Collection[]): Collection[] {
  return collections.toSorted(
    (a, b) =>
      activityOf(b) - activityOf(a) || a.name.localeCompare(b.name, getEffectiveUiLanguage(), { numeric: true }),
  )
}

/** Names are the same when they differ only in case, accents or punctuation. One in the trash takes no name. */
export function findCollectionNamed(
  collections: readonly Collection[],
  name: string,
  exceptId?: string | null,
): Collection | null {
  const key = normalCollectionName(name)
  if (key === '') return null
  const hasName = (each: Collection) =>
    each.id !== exceptId && !each.deleted_at && normalCollectionName(each.name) === key
  return collections.find(hasName) ?? null
}

export const normalCollectionName = collectionNameKey

function activityOf({ lastActivityAt }: Collection): number {
  return Date.parse(lastActivityAt ?? '') || 0
}
