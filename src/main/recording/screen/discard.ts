import { existsSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { getDatabase } from '@main/database/connection'
import { deleteSessionRow, updateSession } from '@main/database/uploads/recording-sessions'
import { stopStreamsFrom } from '@main/files/ranges'
import type { RecordingSessionRow } from '@shared/recordings/session-row'
import { waitForFinish } from './finish'
import { ownedTempDir } from './session-files'

/** As all deletions here, the files first: what a crash leaves of them is then still in the list. */
export async function discardSession(session: RecordingSessionRow): Promise<void> {
  await removeSessionFolder(session)
  updateSession(getDatabase(), session.user_id, session.session_id, { status: 'discarded' })
}

export async function deleteSession(session: RecordingSessionRow): Promise<void> {
  await removeSessionFolder(session)
  deleteSessionRow(getDatabase(), session.user_id, session.session_id)
}

/** A folder that is not ours stays, whatever the row says. */
export async function removeSessionFolder({ session_id, temp_dir }: RecordingSessionRow): Promise<void> {
  await waitForFinish(session_id)
  const folder = ownedTempDir(temp_dir)
  if (!folder || !existsSync(folder)) return
  stopStreamsFrom(folder)
  await rm(folder, { recursive: true, force: true, maxRetries: 5 })
}
