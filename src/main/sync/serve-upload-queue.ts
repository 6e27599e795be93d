import { uploadQueue } from '@bridge/namespaces/upload-queue'
import { getDatabase } from '../database/connection'
import { ownAnswerOr, requireUserId } from '../database/replies'
import {
  clearCompletedUploads,
  enqueueUpload,
  getAllUploads,
  removeUploadItem,
  updateUploadItem,
} from '../database/uploads/upload-queue'
import { serve } from '../serve'

export function serveUploadQueue(): void {
  serve(uploadQueue, {
    getAll: () => ownAnswerOr([], uploadQueue.getAll, getAllUploads),
    enqueue: (_, row) => enqueueUpload(getDatabase(), requireUserId(), row),
    update: (_, id, changes) => updateUploadItem(getDatabase(), requireUserId(), id, changes),
    remove: (_, id) => removeUploadItem(getDatabase(), requireUserId(), id),
    clearCompleted: () => clearCompletedUploads(getDatabase(), requireUserId()),
  })
}
