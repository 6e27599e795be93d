import type { AnnouncementsReply } from '@shared/cloud/announcements'
import { sendJson } from './client'
import { readList } from './lists'
import { apiPath } from './path'

export function getActiveAnnouncements(): Promise<AnnouncementsReply> {
  return readList<AnnouncementsReply>(apiPath`/announcements/active`, 'announcements')
}

export async function markAnnouncementRead(id: string): Promise<unknown> {
  return sendJson('POST', apiPath`/announcements/${id}/read`)
}
