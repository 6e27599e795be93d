import type { StagingId } from '@shared/ids'
import type { SyncLevel } from '@shared/recordings/levels'
import type { IpcResult } from '@shared/results'
import { request } from '../operations'

/** `synced` and `private` are older words for `text` and `local`. */
type Scope = SyncLevel | 'synced' | 'private'

export interface ScopeFlip {
  resourceType: 'transcript' | 'chat_session'
  resourceId: string
  fromScope: Scope
  toScope: Scope
  localStagingId?: StagingId
}

export const syncScope = {
  /** `queueRowId` is null when the cloud has no copy to change. */
  flip: request<(flip: ScopeFlip) => IpcResult<{ queueRowId: string | null; localFlipped: boolean }>>(
    'sync-scope:flip',
  ),
  /** Returns how many recordings changed here, and how many changes are on their way to the cloud. */
  flipBulk:
    request<(change: { flips: ScopeFlip[] }) => IpcResult<{ localFlipped: number; enqueued: number }>>(
      'sync-scope:flip-bulk',
    ),
  /** The changes that the cloud has not taken yet. */
  listPending: request<() => IpcResult<{ rows: ScopeFlip[] }>>('sync-scope:list-pending'),
}
