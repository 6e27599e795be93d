import type { UserId } from '@shared/ids'
import { type Db, selectValues } from '../statements'

export type OutboundEntityType = 'ai_chat_session' | 'ai_chat_message' | 'prompt' | 'folder'

/** Leaves out pulled items with a change that is still on its way up: the pull would undo it. */
export function withoutUnsentChanges<Item extends { id: string }>(
  db: Db,
  userId: UserId,
  entityType: OutboundEntityType,
  pulled: Item[],
): Item[] {
  const sql = `
    SELECT entity_id FROM outbound_operation_queue
    WHERE user_id = ? AND entity_type = ? AND status IN ('pending', 'sending', 'failed')`
  const unsent = new Set(selectValues<string>(db, sql, userId, entityType))
  return pulled.filter(({ id }) => !unsent.has(id))
}
