/** Files a selection in which some recordings are in the cloud and some are only on this computer. */
import { useMemo } from 'react'
import { canFileRecording, type FileableItem, splitForFiling, stagingIdOfRow } from './memberships'
import { useCollectionActions, useLocalCollectionActions } from './queries'

export interface FilingOutcome<Item> {
  /** How many rows were changed. */
  done: number
  /** Rows that cannot be filed: others share them, or they have no id yet. */
  skipped: number
  /** The rows of the half that failed, to be tried again. */
  failed: Item[]
  /** The first failure; undefined when everything was done. */
  error: unknown
}

/** Each resolves once both halves have ended, and never rejects: a half that failed is in the outcome. */
export function useMixedFiling() {
  const cloud = useCollectionActions()
  const local = useLocalCollectionActions()
  return useMemo(
    () => ({
      addTo: <Item extends FileableItem>(collectionId: string, items: readonly Item[]) =>
        fileBothHalves(items, {
          inCloud: (mediaIds) => cloud.addRecordings(collectionId, mediaIds),
          here: (stagingIds) => local.add(collectionId, stagingIds),
        }),

      takeOutOf: <Item extends FileableItem>(collectionId: string, items: readonly Item[]) =>
        fileBothHalves(items, {
          inCloud: (mediaIds) => cloud.removeRecordings(collectionId, mediaIds),
          here: (stagingIds) => local.remove(collectionId, stagingIds),
        }),

      transfer: <Item extends FileableItem>(
        action: 'move' | 'copy',
        { fromId, toId }: { fromId: string; toId: string },
        items: readonly Item[],
      ) =>
        fileBothHalves(items, {
          inCloud: (mediaIds) => cloud.bulkRecordings(fromId, { action, toId, mediaIds }),
          here: async (stagingIds) => {
            // In this order, a failure never leaves a recording in neither.
            await local.add(toId, stagingIds)
            if (action === 'move') await local.remove(fromId, stagingIds)
          },
        }),
    }),
    [cloud, local],
  )
}

type Halves = ReturnType<typeof splitForFiling>

async function fileBothHalves<Item extends FileableItem>(
  items: readonly Item[],
  file: {
    inCloud(mediaIds: Halves['mediaIds']): Promise<unknown>
    here(stagingIds: Halves['stagingIds']): Promise<unknown>
  },
): Promise<FilingOutcome<Item>> {
  const { mediaIds, stagingIds, left } = splitForFiling(items)
  const [inCloud, here] = await Promise.allSettled([
    mediaIds.length > 0 && file.inCloud(mediaIds),
    stagingIds.length > 0 && file.here(stagingIds),
  ])
  const isDone = (item: Item) => (stagingIdOfRow(item) === null ? inCloud : here).status === 'fulfilled'
  const fileable = items.filter(canFileRecording)
  const failure = [inCloud, here].find((half) => half.status === 'rejected')
  const failed = fileable.filter((item) => !isDone(item))
  return { done: fileable.length - failed.length, skipped: left, failed, error: failure?.reason }
}
