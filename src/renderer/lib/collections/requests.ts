import { sendJson } from '@renderer/lib/cloud/client'
import { confirmed } from '@renderer/lib/cloud/confirmed'
import { readList } from '@renderer/lib/cloud/lists'
import { apiPath } from '@renderer/lib/cloud/path'
import type { CollectionsReply } from '@shared/cloud/collections'

export function listProjects(): Promise<CollectionsReply> {
  return readList<CollectionsReply>(apiPath`/projects`, 'projects')
}

export function listTrashedProjects(): Promise<CollectionsReply> {
  return readList<CollectionsReply>(apiPath`/projects/trash`, 'projects')
}

export async function restoreProject(id: string): Promise<{ success: true }> {
  return confirmed(await sendJson<{ success: true }>('POST', apiPath`/projects/${id}/restore`), { success: true })
}
