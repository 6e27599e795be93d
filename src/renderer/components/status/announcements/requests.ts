/*
 * Reads the active announcements and reports one as read; a failed request rejects, and the caller
 * has to handle it.
 */
import { sendJson } from '@renderer/lib/cloud/client'
import { readList } from '@renderer/lib/cloud/lists'
import { apiPath } from '@renderer/lib/cloud/path'
import type { AnnouncementsReply } from '@shared/cloud/announcements'

export function getActiveAnnouncements(): Promise<AnnouncementsReply> {
  return readList<AnnouncementsReply>(apiPath`/announcements/active`, 'announcements')
}

export async function markAnnouncementRead(id: string): Promise<unknown> {
  return sendJson('POST', apiPath`/announcements/${id}/read`)
}
