/*
 * Ticks and edits single action items of a transcript. Both requests patch the same address, and
 * `confirmed` holds the reply against what was asked before it is returned.
 */
import { sendJson } from '@renderer/lib/cloud/client'
import { confirmed } from '@renderer/lib/cloud/confirmed'
import { apiPath } from '@renderer/lib/cloud/path'
import type { ActionItemDone, ActionItemEdit, EditedActionItem, TickedActionItem } from '@shared/cloud/transcripts'

export async function setActionItemDone(id: string, key: string, change: ActionItemDone): Promise<TickedActionItem> {
  const endpoint = apiPath`/transcripts/${id}/action-items/${key}`
  return confirmed(await sendJson<TickedActionItem>('PATCH', endpoint, change), { success: true, key, ...change })
}

/** The service may have tidied what was typed. */
export async function editActionItem(id: string, key: string, edit: ActionItemEdit): Promise<EditedActionItem> {
  const endpoint = apiPath`/transcripts/${id}/action-items/${key}`
  const saved = confirmed(await sendJson<EditedActionItem>('PATCH', endpoint, edit), { success: true, key })
  // Tidied words may differ from the edit, so they are accepted as they come when both are there.
  // If either is missing, the reply has to match the edit itself.
  if (typeof saved.owner !== 'string' || typeof saved.due !== 'string') return confirmed(saved, edit)
  return saved
}
