/*
 * Lets a page keep rows in the save queue, from `insert` through `update` to `markCompleted` or
 * `delete`, and record the parts of an upload as they are made. The row types are inferred from
 * the zod schemas, which are imported as types only, so a field is changed there and not here.
 * Completing a row can succeed with the status `noop`, so success alone does not mean that this
 * call completed it.
 */
import type { IpcSuccessResult } from '@shared/results'
import type * as z from 'zod'
import { request } from '../operations'
import type * as schemas from '../schemas/save-queue'

export type SaveQueueStatus = z.infer<typeof schemas.status>

export type SaveQueueRow = z.infer<typeof schemas.row>

export type R2PartRecord = z.infer<typeof schemas.part>

/**
 * `getIncrementalState` wraps this in `state`, which may be null in a successful result: success
 * does not mean that there is an upload to continue.
 */
export interface IncrementalUploadState {
  uploadId: string
  storagePath: string
  parts: R2PartRecord[]
  lastPartAt: number | null
}

/**
 * Kept apart from `SaveQueueRow`, so what `insert` accepts can differ from what `get` returns.
 */
type NewSaveQueueRow = z.infer<typeof schemas.newRow>

export type SaveCompletion = z.infer<typeof schemas.completion>

export type UploadedPart = z.infer<typeof schemas.uploadedPart>

export const saveQueue = {
  insert: request<(row: NewSaveQueueRow) => IpcSuccessResult<{ inserted: boolean }>>('save-queue:insert'),
  get: request<(id: string) => SaveQueueRow | null>('save-queue:get'),
  update: request<(id: string, changes: Partial<SaveQueueRow>) => IpcSuccessResult>('save-queue:update'),
  delete: request<(id: string) => IpcSuccessResult>('save-queue:delete'),
  getPending: request<() => SaveQueueRow[]>('save-queue:get-pending'),
  /** For lists and counts: of the notes only the beginning. `get` has the whole row. */
  getAllNonComplete: request<() => SaveQueueRow[]>('save-queue:get-all-non-complete'),
  markCompleted:
    request<
      (
        id: string,
        options?: SaveCompletion,
      ) => IpcSuccessResult<{ status: 'completed' | 'noop' }, { code?: string; details?: unknown }>
    >('save-queue:mark-completed'),
  recordIncrementalPart: request<
    (upload: UploadedPart) => IpcSuccessResult<{ totalParts: number; totalBytes: number }>
  >('save-queue:record-incremental-part'),
  getIncrementalState: request<(sessionId: string) => IpcSuccessResult<{ state: IncrementalUploadState | null }>>(
    'save-queue:get-incremental-state',
  ),
}
