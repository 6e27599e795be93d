import type { StagingId } from '@shared/ids'
import type { IpcResult } from '@shared/results'
import { planned, request } from '../operations'

export const localCollections = {
  list: planned.request('local-collections:list'),
  add: request<(collectionId: string, stagingIds: StagingId[]) => IpcResult<{ changed: number }>>(
    'local-collections:add',
  ),
  remove: planned.request('local-collections:remove'),
  reconcile: planned.request('local-collections:reconcile'),
}
