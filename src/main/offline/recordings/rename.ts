/*
 * Renames a recording in its staging file first, then in its meeting session, and last tells the
 * listeners. The order matters: a failure at the file ends the rename, while one at the session is
 * only logged.
 */
import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import { updateMeetingSession } from '@main/database/meetings/meeting-sessions'
import type { Db } from '@main/database/statements'
import { createLogger } from '@node/log'
import type { StagingId } from '@shared/ids'
import { localStagingIdOf } from '@shared/recordings/ids'
import { refusal } from '@shared/results'
import { emitLocalRecordingsChanged } from './changes'
import { cleanLocalTitle } from './names'
import { changeStagingFile } from './staging-file'

const log = createLogger('rename-local-row')

export const TITLE_REQUIRED = refusal('INVALID_INPUT', 'clientStagingId and a title are required')

export async function renameLocalRecording(
  db: Db,
  row: OfflineSyncRow,
  request: { clientStagingId: StagingId; title: string },
) {
  const title = cleanLocalTitle(request.title)
  if (!title) return TITLE_REQUIRED
  // Spreading `file` inside the callback keeps names and lines that an earlier change, waiting on
  // the same lock, has just written.
  await changeStagingFile(row.staging_json_path, row.client_staging_id, (file) => ({ ...file, title }))
  try {
    updateMeetingSession(db, localStagingIdOf(row.client_staging_id), { title })
  } catch (error) {
    log.warn('meeting_sessions title not updated:', error)
  }
  emitLocalRecordingsChanged()
  return { title }
}
