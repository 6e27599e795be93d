import { uploadQueue } from '@bridge/namespaces/upload-queue'
import { getDatabase } from '@main/database/connection'
import { ownAnswerOr, requireUserId } from '@main/database/replies'
import {
  clearCompletedUploads,
  enqueueUpload,
  getAllUploads,
  removeUploadItem,
  updateUploadItem,
} from '@main/database/uploads/upload-queue'
import { serve } from '@main/serve'

export function serveUploadQueue(): void {
  serve(uploadQueue, {
    getAll: () => ownAnswerOr([], uploadQueue.getAll, getAllUploads),
    enqueue: (_, row) => enqueueUpload(getDatabase(), requireUserId(), row),
    update: (_, id, changes) => updateUploadItem(getDatabase(), requireUserId(), id, changes),
    remove: (_, id) => removeUploadItem(getDatabase(), requireUserId(), id),
    clearCompleted: () => clearCompletedUploads(getDatabase(), requireUserId()),
  })
}
