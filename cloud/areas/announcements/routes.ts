import { userRouter } from '@cloud/areas/account/user-router'
import type { InstalledSpeech } from '@cloud/areas/speech/installed-speech'
import { notFound } from '@cloud/http/refusal'
import type { AnnouncementsReply } from '@shared/cloud/announcements'
import { insertAnnouncement, listActiveAnnouncements, markAnnouncementRead } from './announcements'
import { BASIC_RECOGNIZER, BASIC_RECOGNIZER_ID } from './basic-recognizer'

export function announcementRoutes(speech: Pick<InstalledSpeech, 'usesPocketsphinx'>) {
  return userRouter()
    .get('/announcements/active', (c) => {
      const { store, user } = c.var
      const isBasic = speech.usesPocketsphinx()
      if (isBasic) insertAnnouncement(store, BASIC_RECOGNIZER, BASIC_RECOGNIZER_ID)
      const stored = listActiveAnnouncements(store, user.id)
      return c.json<AnnouncementsReply>({
        announcements: stored.filter(({ id }) => isBasic || id !== BASIC_RECOGNIZER_ID),
      })
    })

    .post('/announcements/:id/read', (c) => {
      if (!markAnnouncementRead(c.var.store, c.var.user.id, c.req.param('id'))) throw notFound('Announcement')
      return c.json({ success: true })
    })
}
