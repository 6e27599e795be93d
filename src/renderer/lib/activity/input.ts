/** Everything that the rows of the activity centre are made from. */
import type { BulkCloudSyncSnapshot, CloudSyncTransfer, SyncQueueSnapshot } from '@bridge/namespaces/offline/sync'
import type { RecordingKind } from '@bridge/namespaces/recording'
import type { ModelDownload } from '@renderer/lib/local-mode/model-downloads'
import type { TranscriptionJob } from '@renderer/lib/local-mode/transcriptions'
import type { PostProcessingItem } from '@renderer/lib/post-processing/store'
import type { SaveSnapshot } from '@renderer/lib/recovery/use-meeting-saves'
import type { UpdateStatus } from '@renderer/lib/updates/store'
import type { UploadQueueItem } from '@renderer/lib/upload/queue-item'
import type { ActivityCallbacks } from './callbacks'
import type { LinkImportWork } from './link-import'

export interface ActivityInput {
  /**
   * Null while nothing is recorded, so the type rules out the kind none.
   */
  recording: { kind: Exclude<RecordingKind, 'none'>; paused: boolean; durationSec: number } | null
  saves: SaveSnapshot[]
  transcriptionJobs: TranscriptionJob[]
  postProcessing: PostProcessingItem[]
  linkImport: LinkImportWork | null
  uploads: (UploadQueueItem & { phaseLabel: string })[]
  cloudSyncs: CloudSyncTransfer[]
  bulkCloudSync: BulkCloudSyncSnapshot | null
  /**
   * The time of a failure becomes part of its row id, as in sync:failed:7, so hiding one failure
   * does not hide a later one with another time.
   */
  sync: Pick<SyncQueueSnapshot, 'status' | 'online' | 'displayCount'> & { updatedAt: number }
  modelDownloads: ModelDownload[]
  update: { status: UpdateStatus; newVersion: string | null; downloadPercent: number; errorMessage: string | null }
  /** The count is null until the first scan has finished. */
  recovery: { count: number | null }
  /**
   * deriveItems leaves out a finished row whose id is in dismissedIds; a row that is active or
   * waiting shows all the same.
   */
  actions: ActivityCallbacks & { dismissedIds: ReadonlySet<string>; dismissItem(id: string): void }
  /**
   * Handed in with the rest of the input, so a test can set it, as derive does with 0.
   */
  now: number
}
