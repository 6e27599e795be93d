/*
 * Applies a change of one action item to the summary kept on this computer, and turns the outcome
 * of the database call into a reply: the stored item, or a refusal that the caller can act on.
 */
import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import type { actionItemChange } from '@bridge/schemas/local-recordings'
import { updateLocalActionItem } from '@main/database/local/action-items'
import type { Db } from '@main/database/statements'
import { refusal } from '@shared/results'
import type * as z from 'zod'

export const ITEM_CHANGE_REQUIRED = refusal(
  'INVALID_INPUT',
  'clientStagingId, key, action and one of done, owner or due are required',
)

export function setLocalActionItem(
  db: Db,
  row: OfflineSyncRow,
  { key, action, done, owner, due }: z.infer<typeof actionItemChange>,
) {
  const patch = { done, owner, due }
  const result = updateLocalActionItem(db, { stagingId: row.client_staging_id, key, expectedAction: action, patch })
  if (result.ok) return { item: result.item }
  // Any failure other than `NOT_FOUND` is reported as changed items, which asks the caller to read
  // them again.
  return result.code === 'NOT_FOUND'
    ? refusal('NOT_FOUND', 'This recording has no summary action items')
    : refusal('ITEMS_CHANGED', 'The action items changed; read them again')
}
