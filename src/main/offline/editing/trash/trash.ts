/** The Trash of the recordings on this computer. The row's `trashed_at` is the truth; the file holds a copy. */

import type { OfflineSyncRow, TrashedLocalRow } from '@bridge/namespaces/offline/queue'
import type { Db } from '@main/database/statements'
import {
  clearLocalRowTrashed,
  isCloudBound,
  listTrashedLocalRows,
  markLocalRowTrashed,
} from '@main/database/sync/pending-sync'
import { emitLocalRecordingsChanged } from '@main/offline/recordings/changes'
import { changeStagingFile } from '@main/offline/recordings/staging-file'
import type { LocalRecordings } from '@main/offline/recordings/start'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import type { UserId } from '@shared/ids'
import { refusal } from '@shared/results'
import { SYNCING } from './delete'
import { withReserve } from './reserve'

const log = createLogger('local-trash')

/**
 * The checks come first, then the row, then the events, and the file last. A row that is in the
 * Trash already keeps its first time, so a repeated call answers alike and emits nothing.
 */
export async function trashLocalRecording(recordings: LocalRecordings, db: Db, row: OfflineSyncRow, now = Date.now()) {
  const clientStagingId = row.client_staging_id
  if (row.trashed_at !== null) return { clientStagingId, trashedAt: row.trashed_at }
  if (row.server_transcript_id) return refusal('IN_CLOUD', 'This recording is in the cloud; move it to Trash there')
  // One that has failed before may wait long for its next attempt.
  const isItsTurnNext = recordings.busy.isSyncAwaited(clientStagingId) && row.error_text === null
  // A recording whose upload is awaited but has an error_text passes this check and can be
  // trashed; one without an error is refused.
  if (row.state === 'uploading' || isItsTurnNext) return SYNCING
  // On a full disk withReserve removes the reserve file and runs this a second time. A false
  // result means that the row was not marked, so nothing has been emitted or written to the file.
  if (!withReserve(() => markLocalRowTrashed(db, row.user_id, clientStagingId, now))) {
    return refusal('WRITE_FAILED', 'The recording could not be moved to Trash')
  }
  recordings.events.emit('trashed', row)
  emitLocalRecordingsChanged()
  // The row is marked by now, so a failure here does not change the answer.
  await writeStagingTrashedAt(row, now)
  log.info(`moved ${clientStagingId} to Trash on this computer`)
  return { clientStagingId, trashedAt: now }
}

/**
 * Mirrors the way into the Trash: row, events, then file. A recording that is not in the Trash is
 * a success without any event.
 */
export async function restoreLocalRecording(recordings: LocalRecordings, db: Db, row: OfflineSyncRow) {
  const clientStagingId = row.client_staging_id
  if (row.trashed_at === null) return { clientStagingId }
  clearLocalRowTrashed(db, row.user_id, clientStagingId)
  recordings.events.emit('restored', row)
  emitLocalRecordingsChanged()
  // JSON has no undefined, so the key disappears from the file instead of staying with an empty
  // value.
  await writeStagingTrashedAt(row, undefined)
  log.info(`restored ${clientStagingId} from Trash on this computer`)
  return { clientStagingId }
}

/** The last one trashed comes first. */
export async function listLocalTrash({ titles }: LocalRecordings, db: Db, userId: UserId): Promise<TrashedLocalRow[]> {
  // The rows get their names before they are mapped, because title and suggestedName are both read
  // below.
  const rows = await titles.withNames(userId, listTrashedLocalRows(db, userId))
  return rows
    .map((row) => ({
      clientStagingId: row.client_staging_id,
      title: row.title,
      suggestedName: row.suggestedName,
      sourceFilename: row.source_filename,
      surface: row.surface,
      durationSeconds: row.duration_seconds,
      createdAt: row.created_at,
      trashedAt: row.trashed_at ?? 0,
      isCloudBound: isCloudBound(row),
    }))
    .sort((a, b) => b.trashedAt - a.trashedAt)
}

/** With the copy, a row that is rebuilt from the file comes back in the Trash and not in the library. */
async function writeStagingTrashedAt(row: OfflineSyncRow, trashedAt: number | undefined): Promise<void> {
  // A failure is logged and not thrown: the row has changed already and it is what counts, so the
  // caller still reports success.
  try {
    await changeStagingFile(row.staging_json_path, row.client_staging_id, (file) =>
      file.trashedAt === trashedAt ? null : { ...file, trashedAt },
    )
  } catch (error) {
    log.warn(`staging JSON trashedAt not written for ${row.client_staging_id}: ${errorMessage(error)}`)
  }
}
