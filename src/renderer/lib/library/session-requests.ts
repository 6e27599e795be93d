import { sendJson } from '@renderer/lib/cloud/client'
import { confirmed } from '@renderer/lib/cloud/confirmed'
import { readList } from '@renderer/lib/cloud/lists'
import { apiPath, withQuery } from '@renderer/lib/cloud/path'
import type { SessionChanges, SessionsReply, WorkSession } from '@shared/cloud/sessions'

export async function listSessions(projectId?: string | null, limit?: number): Promise<SessionsReply> {
  return readList<SessionsReply>(withQuery(apiPath`/sessions`, { projectId, limit }), 'sessions')
}

export async function updateSession(id: string, changes: SessionChanges): Promise<WorkSession> {
  const sent = { ...changes, name: changes.name?.trim() }
  return confirmed(await sendJson<WorkSession>('PATCH', apiPath`/sessions/${id}`, sent), sent)
}

export function listTrashedSessions(): Promise<SessionsReply> {
  return readList<SessionsReply>(apiPath`/sessions/trash`, 'sessions')
}

/** Moves a recording to the cloud's trash. */
export async function trashSession(id: string): Promise<void> {
  confirmed(await sendJson('DELETE', apiPath`/sessions/${id}`), { success: true })
}

export async function restoreSession(id: string): Promise<{ success: true }> {
  return confirmed(await sendJson<{ success: true }>('POST', apiPath`/sessions/${id}/restore`), { success: true })
}
