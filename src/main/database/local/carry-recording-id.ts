import type { UserId } from '@shared/ids'
import { localChatIdOf } from '@shared/recordings/transcript-chat-id'
import { type Db, execute, transaction } from '../statements'

/** The tables whose `transcript_id` leads from something of a user's to its recording. */
const POINTS_AT_RECORDING = [
  'meeting_sessions',
  'meeting_save_queue',
  'recording_sessions',
  'local_screenshot_text',
  'cached_ai_chat_sessions',
  'post_processing_queue',
]

/** A recording that went to the cloud is known by another id from now on. What names it on this computer follows. */
export function carryRecordingId(db: Db, userId: UserId, oldIds: string[], transcriptId: string): void {
  const ids = JSON.stringify(oldIds)
  const isIts = 'IN (SELECT value FROM json_each(?))'
  transaction(db, () => {
    for (const table of POINTS_AT_RECORDING) {
      const isTheirs = 'coalesce(user_id, ?) = ?'
      const sql = `UPDATE OR IGNORE ${table} SET transcript_id = ? WHERE transcript_id ${isIts} AND ${isTheirs}`
      execute(db, sql, transcriptId, ids, userId, userId)
    }
    const sql = `UPDATE local_chat_sessions SET source_transcript_id = ? WHERE user_id = ? AND source_transcript_id ${isIts}`
    execute(db, sql, transcriptId, userId, ids)
    renameChat(db, localChatIdOf(oldIds[0] ?? '', userId), localChatIdOf(transcriptId, userId))
  })
}

/** The id of this chat is made from that of its recording. */
function renameChat(db: Db, from: string, to: string): void {
  const columns = 'user_id, title, source_transcript_id, model_used, created_at, updated_at, synced_to_server'
  const copy = `INSERT OR IGNORE INTO local_chat_sessions (id, ${columns}) SELECT ?, ${columns} FROM local_chat_sessions WHERE id = ?`
  if (execute(db, copy, to, from) === 0) return
  execute(db, 'UPDATE local_chat_messages SET session_id = ? WHERE session_id = ?', to, from)
  execute(db, 'DELETE FROM local_chat_sessions WHERE id = ?', from)
}
