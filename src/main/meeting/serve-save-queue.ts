import { saveQueue } from '@bridge/namespaces/save-queue'
import type { Call } from '@bridge/operations'
import { getIncrementalMultipartState, recordIncrementalPartUpload } from '@main/database/meetings/incremental-upload'
import {
  deleteSaveQueueItem,
  getAllNonCompleteSaveQueueItems,
  getPendingSaveQueueItems,
  getSaveQueueItem,
  insertSaveQueueItem,
  markSaveQueueCompleted,
  SaveQueueCompletionInvariantError,
  updateSaveQueueItem,
} from '@main/database/meetings/save-queue'
import { attempt, ownAnswerOr } from '@main/database/replies'
import type { Db } from '@main/database/statements'
import { createLogger } from '@main/log'
import { getRecordingState } from '@main/recording/state'
import { serve } from '@main/serve'
import { getCurrentUserId } from '@main/session'

const log = createLogger('IPC')

/** The owner is always the signed-in user, so that a recovered save can never be driven under another account. */
export function serveSaveQueue(): void {
  serve(saveQueue, {
    get: (_, id) => ownAnswerOr(null, saveQueue.get, (db, userId) => getSaveQueueItem(db, userId, id)),
    getPending: () => ownAnswerOr([], saveQueue.getPending, getPendingSaveQueueItems),
    getAllNonComplete: () => ownAnswerOr([], saveQueue.getAllNonComplete, getAllNonCompleteSaveQueueItems),
    insert: (_, row) =>
      attemptOwn(saveQueue.insert, (db, userId) => ({ inserted: insertSaveQueueItem(db, userId, row) })),
    update: (_, id, changes) =>
      attemptOwn(saveQueue.update, (db, userId) => updateSaveQueueItem(db, userId, id, changes)),
    delete: (_, id) => attemptOwn(saveQueue.delete, (db, userId) => deleteSaveQueueItem(db, userId, id)),
    markCompleted: (_, id, options) =>
      attemptOwn(saveQueue.markCompleted, (db, userId) => ({
        status: markSaveQueueCompleted(db, userId, id, options ?? {}),
      })),
    recordIncrementalPart: (_, upload) =>
      attemptOwn(saveQueue.recordIncrementalPart, (db, userId) =>
        recordIncrementalPartUpload(db, userId, upload, getRecordingState()),
      ),
    getIncrementalState: (_, sessionId) =>
      attemptOwn(saveQueue.getIncrementalState, (db, userId) => ({
        state: getIncrementalMultipartState(db, userId, sessionId),
      })),
  })
}

function attemptOwn<Data>(call: Call, work: (db: Db, userId: string) => Data) {
  const userId = getCurrentUserId()
  if (userId) return attempt(call, (db) => work(db, userId), brokenInvariantOf)
  log.warn(`${call.channel} rejected: no authenticated user`)
  return { success: false, error: 'NOT_AUTHENTICATED' } as const
}

function brokenInvariantOf(error: unknown) {
  return error instanceof SaveQueueCompletionInvariantError ? { code: error.code, details: error.details } : {}
}
