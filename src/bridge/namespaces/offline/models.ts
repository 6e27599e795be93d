import type { OfflineModelManifest } from '@shared/models/catalogue'
import type {
  ModelDownloadComplete,
  ModelDownloadFailure,
  ModelDownloadProgress,
  ModelDownloadQueue,
  OfflineModelStateRow,
} from '@shared/models/model-state'
import type * as z from 'zod'
import { push, request } from '../../operations'
import type * as schemas from '../../schemas/models'

type Model = z.infer<typeof schemas.model>

export const offlineModels = {
  /** When the fetch fails it returns the catalogue of the last one, and rejects only when there never was one. */
  refreshManifest: request<() => OfflineModelManifest>('offline:models:refresh-manifest'),
  /** Smallest first. */
  listStates: request<() => OfflineModelStateRow[]>('offline:models:list-states'),
  /** Resolves when the download has ended, or at once when it was queued. The outcome also comes as a push. */
  startDownload: request<(download: z.infer<typeof schemas.download>) => void>('offline:models:start-download'),
  /** True when it was the active download. */
  cancelDownload: request<(model: Model) => boolean>('offline:models:cancel-download'),
  /** Also ends its download. Rejects with `MODEL_IN_USE` while a job needs the model. */
  delete: request<(model: Model) => boolean>('offline:models:delete'),
  getQueue: request<() => string[]>('offline:models:get-queue'),
  removeFromQueue: request<(model: Model) => boolean>('offline:models:remove-from-queue'),
  onProgress: push.disposer<[progress: ModelDownloadProgress]>('offline:models:progress'),
  onComplete: push.disposer<[model: ModelDownloadComplete]>('offline:models:complete'),
  onError: push.disposer<[failure: ModelDownloadFailure]>('offline:models:error'),
  onCancelled: push.disposer<[model: Model]>('offline:models:cancelled'),
  /** Also comes when rows have changed without a download: after a delete, or when a drive has gone or returned. */
  onQueueUpdated: push.disposer<[downloads: ModelDownloadQueue]>('offline:models:queue-updated'),
}
