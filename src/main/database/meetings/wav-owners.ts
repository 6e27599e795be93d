/** Who recorded each WAV backup, so that the next account on this computer is not offered it. */
import type { UserId } from '@shared/ids'
import { insertRow } from '../rows'
import { type Db, execute, selectValue } from '../statements'

/** The first owner stays. */
export function setWavOwner(db: Db, userId: UserId, sessionId: string): void {
  insertRow(db, 'wav_backup_owners', { session_id: sessionId, user_id: userId }, '(session_id) DO NOTHING')
}

/** The recording's save row names its owner too. Without a user, every owner is another. */
export function isWavOfAnotherUser(db: Db, userId: UserId | null, sessionId: string): boolean {
  const sql = `
    SELECT 1 FROM (
      SELECT user_id FROM wav_backup_owners WHERE session_id = @sessionId
      UNION ALL SELECT user_id FROM meeting_save_queue WHERE @sessionId IN (id, streaming_session_id)
        OR id IN (SELECT id FROM meeting_sessions WHERE recording_session_id = @sessionId)
    ) WHERE user_id <> coalesce(@userId, '')`
  return selectValue(db, sql, { userId, sessionId }) === 1
}

export function deleteWavOwner(db: Db, sessionId: string): void {
  execute(db, 'DELETE FROM wav_backup_owners WHERE session_id = ?', sessionId)
}
