/*
 * Lets a page list, add, change and remove rows of the upload queue. Apart from `getAll` the
 * requests return no value, so a page that needs the resulting rows has to read them again.
 */
import type * as z from 'zod'
import { request } from '../operations'
import type * as schemas from '../schemas/upload-queue'

export type UploadQueueRow = z.infer<typeof schemas.row>

export type NewUploadQueueRow = z.infer<typeof schemas.newRow>

export const uploadQueue = {
  getAll: request<() => UploadQueueRow[]>('upload-queue:get-all'),
  enqueue: request<(row: NewUploadQueueRow) => void>('upload-queue:enqueue'),
  update: request<(id: string, changes: Partial<UploadQueueRow>) => void>('upload-queue:update'),
  remove: request<(id: string) => void>('upload-queue:remove'),
  clearCompleted: request<() => void>('upload-queue:clear-completed'),
}
