/** Files a selection in which some recordings are in the cloud and some are only on this computer. */
import { commonWords, getT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import type { TranscriptListItem } from '@shared/cloud/transcripts'
import { useMemo } from 'react'
import {
  canFileRecording,
  type FileableItem,
  type LocalMembership,
  splitForFiling,
  stagingIdOfRow,
} from './memberships'
import { useCollectionActions, useLocalCollectionActions } from './queries'
import { localMembershipsQueryKey } from './query-keys'
import { filingWords } from './words'

interface FilingOutcome<Item> {
  /** How many rows were changed. */
  done: number
  /** Rows that cannot be filed: others share them, or they have no id yet. */
  skipped: number
  /** The rows of the half that failed, to be tried again. */
  failed: Item[]
  /** The first failure; undefined when everything was done. */
  error: unknown
}

/** A recording stays in a collection that it was in before. */
interface Undoable {
  undo(): Promise<Pick<FilingOutcome<unknown>, 'error'>>
}

/** Each resolves once both halves have ended, and never rejects: a half that failed is in the outcome. */
export function useMixedFiling() {
  const cloud = useCollectionActions()
  const local = useLocalCollectionActions()
  return useMemo(() => {
    async function addTo<Item extends FileableItem>(
      collectionId: string,
      items: readonly Item[],
    ): Promise<FilingOutcome<Item> & Undoable> {
      const added = items.filter((item) => !isKnownIn(collectionId, item))
      const outcome = await fileBothHalves(items, {
        inCloud: (mediaIds) => cloud.addRecordings(collectionId, mediaIds),
        here: (stagingIds) => local.add(collectionId, stagingIds),
      })
      return { ...outcome, undo: () => takeOutOf(collectionId, added, true) }
    }

    async function takeOutOf<Item extends FileableItem>(
      collectionId: string,
      items: readonly Item[],
      isUndo = false,
    ): Promise<FilingOutcome<Item> & Undoable> {
      const outcome = await fileBothHalves(items, {
        inCloud: (mediaIds) => cloud.removeRecordings(collectionId, mediaIds, { isUndo }),
        here: (stagingIds) => local.remove(collectionId, stagingIds, isUndo),
      })
      return { ...outcome, undo: () => addTo(collectionId, items) }
    }

    async function transfer<Item extends FileableItem>(
      action: 'move' | 'copy',
      { fromId, toId }: { fromId: string; toId: string },
      items: readonly Item[],
    ): Promise<FilingOutcome<Item> & Undoable> {
      const added = items.filter((item) => !isKnownIn(toId, item))
      const outcome = await fileBothHalves(items, {
        inCloud: (mediaIds) => cloud.bulkRecordings(fromId, { action, toId, mediaIds }),
        here: async (stagingIds) => {
          // In this order, a failure never leaves a recording in neither.
          await local.add(toId, stagingIds)
          if (action === 'move') await local.remove(fromId, stagingIds)
        },
      })
      const undo = async () => {
        const { error } = action === 'move' ? await addTo(fromId, items) : { error: undefined }
        return error ? { error } : takeOutOf(toId, added, true)
      }
      return { ...outcome, undo }
    }

    return { addTo, takeOutOf, transfer }
  }, [cloud, local])
}

/** Says what was filed, and offers to take it back. */
export function notifyFiled(title: string, { undo }: Undoable, body?: string): void {
  const { t } = getT(filingWords)
  async function takeBack() {
    const { error } = await undo()
    if (!error) return
    console.warn('[collections] not undone:', error)
    notify('error', t('v2CollectionsTargetFailed'), {
      action: { label: getT(commonWords).t('tryAgain'), onClick: () => void takeBack() },
    })
  }
  notify('success', title, { body, action: { label: t('v2CollectionsUndo'), onClick: () => void takeBack() } })
}

/** As far as the lists of this page go. */
export function isKnownIn(collectionId: string, item: Omit<FileableItem, 'isShared'>): boolean {
  const stagingId = stagingIdOfRow(item)
  if (stagingId === null) {
    const rows = queryClient.getQueryData<TranscriptListItem[]>(queryKeys.transcripts)
    const row = rows?.find(({ mediaId }) => mediaId === item.mediaId)
    return row?.projects?.some(({ id }) => id === collectionId) ?? false
  }
  const memberships = queryClient.getQueryData<LocalMembership[]>(localMembershipsQueryKey(getCurrentUserId()))
  return memberships?.some((each) => each.collectionId === collectionId && each.stagingId === stagingId) ?? false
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
