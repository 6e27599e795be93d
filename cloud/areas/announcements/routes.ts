import { userRouter } from '@cloud/areas/account/user-router'
import { notFound } from '@cloud/http/refusal'
import type { AnnouncementsReply } from '@shared/cloud/announcements'
import { listActiveAnnouncements, markAnnouncementRead } from './announcements'

export const announcementRoutes = userRouter()
  .get('/announcements/active', (c) =>
    c.json<AnnouncementsReply>({ announcements: listActiveAnnouncements(c.var.store, c.var.user.id) }),
  )

  .post('/announcements/:id/read', (c) => {
    if (!markAnnouncementRead(c.var.store, c.var.user.id, c.req.param('id'))) throw notFound('Announcement')
    return c.json({ success: true })
  })
