import type { StagingId, UserId } from '@shared/ids'
import type { IpcResult } from '@shared/results'
import { request } from '../operations'
import type { OfflineSyncRow } from './offline/queue'

export interface LocalMembershipRow {
  project_id: string
  client_staging_id: StagingId
  added_at: number
  sync_state: OfflineSyncRow['state'] | null
  server_media_id: string | null
  /** Only once the recording has gone to the cloud and has no pending-sync row any more. */
  server_transcript_id: string | null
  kept_on_device: 0 | 1
  in_trash: 0 | 1
}

/** For whom and when the cloud was asked for its collections. */
export interface CollectionListing {
  userId: UserId
  listedAt: number
}

/** The collections of recordings that the cloud does not know yet. */
export const localCollections = {
  list: request<() => IpcResult<{ rows: LocalMembershipRow[] }>>('local-collections:list'),
  add: request<(collectionId: string, stagingIds: StagingId[]) => IpcResult<{ changed: number }>>(
    'local-collections:add',
  ),
  /** After an Undo they are filed by rules as if they had never been there. */
  remove:
    request<(collectionId: string, stagingIds: StagingId[], isUndo?: boolean) => IpcResult<{ changed: number }>>(
      'local-collections:remove',
    ),
  /** Takes recordings out of the collections that are gone. */
  reconcile:
    request<
      (
        existingCollectionIds: string[],
        listing: CollectionListing,
      ) => IpcResult<{ changed: number }, 'USER_CHANGED' | 'BAD_REQUEST'>
    >('local-collections:reconcile'),
}
