import type { StagingId } from '@shared/ids'
import type { SyncLevel } from '@shared/recordings/levels'
import type { IpcResult } from '@shared/results'
import { planned, request } from '../operations'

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
  /** So far only for a recording of this computer that the cloud has no copy of. */
  flip: request<
    (flip: ScopeFlip) => IpcResult<{ queueRowId: string | null; localFlipped: boolean }, 'NOT_FOUND' | 'WRITE_FAILED'>
  >('sync-scope:flip'),
  flipBulk: planned.request('sync-scope:flip-bulk'),
  listPending: planned.request('sync-scope:list-pending'),
}
