import { uploadQueue } from '@bridge/namespaces/upload-queue'
import { id } from '@bridge/schemas/common'
import * as schemas from '@bridge/schemas/upload-queue'
import { forUser } from '@main/database/for-user'
import {
  clearCompletedUploads,
  enqueueUpload,
  getAllUploads,
  removeUploadItem,
  updateUploadItem,
} from '@main/database/uploads/upload-queue'
import { valueOr } from '@main/replies'
import { serve } from '@main/serve'

export function serveUploadQueue(): void {
  serve(uploadQueue, {
    getAll: valueOr([], forUser(getAllUploads)),
    enqueue: { args: [schemas.newRow], run: forUser(enqueueUpload) },
    update: { args: [id, schemas.changes], run: forUser(updateUploadItem) },
    remove: { args: [id], run: forUser(removeUploadItem) },
    clearCompleted: forUser(clearCompletedUploads),
  })
}
