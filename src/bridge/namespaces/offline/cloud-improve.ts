import type { StagingId } from '@shared/ids'
import type { IpcResult } from '@shared/results'
import { planned, push } from '../../operations'

export const offlineCloudImprove = {
  quote: planned.request('offline:cloud-improve:quote'),
  status: planned.request('offline:cloud-improve:status'),
  request: planned.request<(stagingId: StagingId) => IpcResult<unknown, string>>('offline:cloud-improve:request'),
  cancel: planned.request<(stagingId: StagingId) => IpcResult<unknown, 'NOTHING'>>('offline:cloud-improve:cancel'),
  undo: planned.request('offline:cloud-improve:undo'),
  onChanged: push.disposer<
    [
      event: {
        clientStagingId: StagingId
        state: 'planned' | 'queued' | 'done' | 'failed' | 'cancelled'
        phase?: string
        code?: string
        error?: string
      },
    ]
  >('offline:cloud-improve:changed'),
}
