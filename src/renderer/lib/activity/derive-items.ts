import type { ActivityInput } from './input'
import { type ActivityItem, isFinished } from './items'
import { bulkSyncRows, syncQueueRows } from './rows/cloud-sync'
import { linkImportRows, modelDownloadRows, updateRows } from './rows/downloads'
import { postProcessingRows } from './rows/post-processing'
import { recordingRows, recoveryRows, saveRows } from './rows/recording'
import { transcriptionRows } from './rows/transcriptions'
import { transferRows } from './rows/transfers'
import { groupFailedUploads, uploadRows } from './rows/uploads'

/** In the order of the list. Each source keeps its own order too, so that no row jumps while it is read. */
const SOURCES = [
  recordingRows,
  saveRows,
  transcriptionRows,
  postProcessingRows,
  linkImportRows,
  uploadRows,
  transferRows,
  bulkSyncRows,
  syncQueueRows,
  modelDownloadRows,
  recoveryRows,
  updateRows,
]

export function deriveItems(input: ActivityInput): ActivityItem[] {
  // Work that was hidden as failed and then runs again shows again.
  const isShown = (item: ActivityItem) => !(isFinished(item) && input.actions.dismissedIds.has(item.id))
  return groupFailedUploads(SOURCES.flatMap((rowsOf) => rowsOf(input)).filter(isShown))
}
