import { planned, push } from '../../operations'

export interface OfflineModelStateRow {
  model_id: string
  state: 'not_downloaded' | 'downloading' | 'verifying' | 'smoke_testing' | 'ready' | 'failed'
  downloaded_bytes: number | null
  total_bytes: number | null
  sha256_actual: string | null
  sha256_expected: string | null
  file_path: string | null
  manifest_version: string | null
  error_text: string | null
  updated_at: number
}

export const offlineModels = {
  refreshManifest: planned.request('offline:models:refresh-manifest'),
  listStates: planned.request<() => OfflineModelStateRow[]>('offline:models:list-states'),
  startDownload: planned.request<(model: { modelId: string; fresh?: boolean }) => void>(
    'offline:models:start-download',
  ),
  cancelDownload: planned.request<(model: { modelId: string }) => boolean>('offline:models:cancel-download'),
  delete: planned.request('offline:models:delete'),
  getQueue: planned.request('offline:models:get-queue'),
  removeFromQueue: planned.request('offline:models:remove-from-queue'),
  onProgress:
    push.disposer<[progress: { modelId: string; downloadedBytes: number; totalBytes: number; percent: number }]>(
      'offline:models:progress',
    ),
  onComplete: push.disposer<[model: { modelId: string; filePath: string; sha256: string }]>('offline:models:complete'),
  onError: push.disposer<[failure: { modelId: string; error: string; code: string }]>('offline:models:error'),
  onCancelled: push.disposer<[model: { modelId: string }]>('offline:models:cancelled'),
  onQueueUpdated:
    push.disposer<[downloads: { queue: string[]; active: string | null }]>('offline:models:queue-updated'),
}
