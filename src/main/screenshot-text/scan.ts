/** Finds the screenshots of the screen recordings on this computer. */
import { stat } from 'node:fs/promises'
import {
  isSessionOfAnotherReader,
  pruneSessionShots,
  pruneShotsOfDeletedSessions,
  upsertSessionShot,
} from '@main/database/local/screenshot-text'
import type { Db } from '@main/database/statements'
import { getRecentSessions } from '@main/database/uploads/recording-sessions'
import { parseOwnPath } from '@main/files/own-folders'
import { parseScreenshots } from '@main/recording/screen/screenshot-list'
import type { UserId } from '@shared/ids'
import type { RecordingSessionRow } from '@shared/recordings/session-row'

/** Queues new and changed screenshots of the account's own sessions and of those that nobody owns. */
export async function scanSessions(db: Db, userId: UserId): Promise<void> {
  pruneShotsOfDeletedSessions(db)
  for (const session of getRecentSessions(db, userId, Number.POSITIVE_INFINITY, true)) {
    if (session.status !== 'recording') await scanSession(db, userId, session)
  }
}

async function scanSession(db: Db, userId: UserId, session: RecordingSessionRow): Promise<void> {
  const { session_id: sessionId } = session
  const shots = session.status === 'discarded' ? [] : parseScreenshots(session)
  pruneSessionShots(
    db,
    sessionId,
    shots.map(({ id }) => id),
  )
  // The first to read a session without an owner keeps its text.
  if (session.files_released_at || isSessionOfAnotherReader(db, userId, sessionId)) return
  for (const { id, filePath, timestamp } of shots) {
    const path = parseOwnPath(filePath, ['recordings'])
    const file = path && (await stat(path).catch(() => null))
    if (!file) continue
    const signature = `${file.size}-${Math.floor(file.mtimeMs)}`
    const timestampMs = Number.isFinite(timestamp) ? timestamp : 0
    upsertSessionShot(db, userId, { screenshotId: id, sessionId, timestampMs, path: filePath, signature })
  }
}
