/*
 * Lets pages store, read, complete and delete the saves of meetings. Each call runs through
 * forUser for the signed-in user. Reads fall back to null or an empty list when they fail, while
 * writes and the upload state answer with a success flag, to which describeFailure adds the
 * reasons a page can act on.
 */
import { type SaveQueueRow, saveQueue } from '@bridge/namespaces/save-queue'
import { id } from '@bridge/schemas/common'
import * as schemas from '@bridge/schemas/save-queue'
import { forUser } from '@main/database/for-user'
import { getIncrementalMultipartState, recordIncrementalPartUpload } from '@main/database/meetings/incremental-upload'
import { deleteUnusedPictures } from '@main/database/meetings/note-pictures'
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
import type { Db } from '@main/database/statements'
import { getOwnFolder } from '@main/files/own-folders'
import { getRecordingState } from '@main/recording/state'
import { isNoUser, successReply, valueOr } from '@main/replies'
import { serve } from '@main/serve'
import type { UserId } from '@shared/ids'
import { discardTurnsBackup } from './recovery/turns-backup'

const LISTED_NOTES_CHARS = 500

/** The owner is always the signed-in user, so that a recovered save can never be driven under another account. */
export function serveSaveQueue(): void {
  // The recording state is read afresh for each uploaded part, because the first part of a live
  // upload can come before the meeting has a row, and only that state tells which meeting it
  // belongs to.
  serve(saveQueue, {
    get: { args: [id], run: valueOr(null, forUser(getSaveQueueItem)) },
    getPending: valueOr([], forUser(getPendingSaveQueueItems)),
    getAllNonComplete: valueOr(
      [],
      forUser((db, userId) => getAllNonCompleteSaveQueueItems(db, userId).map(withShortNotes)),
    ),
    insert: {
      args: [schemas.newRow],
      run: successReply(
        forUser((db, userId, row) => ({ inserted: insertSaveQueueItem(db, userId, row) })),
        describeFailure,
      ),
    },
    update: { args: [id, schemas.changes], run: successReply(forUser(updateSave), describeFailure) },
    delete: { args: [id], run: successReply(forUser(deleteSaveQueueItem), describeFailure) },
    markCompleted: {
      args: [id, schemas.completion.optional()],
      run: successReply(
        forUser((db, userId, id, options = {}) => ({ status: markSaveQueueCompleted(db, userId, id, options) })),
        describeFailure,
      ),
    },
    recordIncrementalPart: {
      args: [schemas.uploadedPart],
      run: successReply(
        forUser((db, userId, upload) => recordIncrementalPartUpload(db, userId, upload, getRecordingState())),
        describeFailure,
      ),
    },
    getIncrementalState: {
      args: [id],
      run: successReply(
        forUser((db, userId, sessionId) => ({ state: getIncrementalMultipartState(db, userId, sessionId) })),
        describeFailure,
      ),
    },
  })
}

/** Every page asks for the list each few seconds during a save, and notes with pictures run to many megabytes. */
function withShortNotes(row: SaveQueueRow): SaveQueueRow {
  // Notes of 50,000 characters shrink to their first 500, and null stays null. A listed row must
  // therefore not be written back as the full notes; get returns them whole.
  const cut = (notes: string | null) => notes?.slice(0, LISTED_NOTES_CHARS) ?? null
  return { ...row, notes_markdown: cut(row.notes_markdown), enhanced_markdown: cut(row.enhanced_markdown) }
}

/** Once the meeting is a recording, the backup of its live words and the pictures that were taken out are of no use. */
function updateSave(db: Db, userId: UserId, id: string, changes: Partial<SaveQueueRow>): void {
  // Comes first, so that an update that throws, as for a save of another user, leaves the backup
  // and the pictures in place.
  updateSaveQueueItem(db, userId, id, changes)
  // Looks at the change and not at the stored row: a later change of the title alone does not
  // clean up again.
  if (!changes.media_id) return
  discardTurnsBackup(getOwnFolder('recordings'), id)
  // Until now a picture that was taken out of the notes could still be fetched by its address.
  deleteUnusedPictures(db, id)
}

/**
 * Only a missing user and a refused completion are described. For any other error the result is
 * empty and adds nothing to the reply.
 */
function describeFailure(error: unknown): { error?: string; code?: string; details?: unknown } {
  if (isNoUser(error)) return { error: 'NOT_AUTHENTICATED' }
  return error instanceof SaveQueueCompletionInvariantError ? { code: error.code, details: error.details } : {}
}
