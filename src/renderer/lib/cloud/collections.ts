import type { CollectionsReply } from '@shared/cloud/collections'
import { sendJson } from './client'
import { confirmed } from './confirmed'
import { readList } from './lists'
import { apiPath } from './path'

export function listProjects(): Promise<CollectionsReply> {
  return readList<CollectionsReply>(apiPath`/projects`, 'projects')
}

export function listTrashedProjects(): Promise<CollectionsReply> {
  return readList<CollectionsReply>(apiPath`/projects/trash`, 'projects')
}

export async function restoreProject(id: string): Promise<{ success: true }> {
  return confirmed(await sendJson<{ success: true }>('POST', apiPath`/projects/${id}/restore`), { success: true })
}
