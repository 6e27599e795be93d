import { userRouter } from '@cloud/areas/account/user-router'
import { renameSession } from '@cloud/areas/sessions/work-sessions'
import { objectReadUrl } from '@cloud/areas/storage/addresses'
import type { ObjectStorage } from '@cloud/areas/storage/object-storage'
import { readBody, text } from '@cloud/http/input'
import type { Media } from '@shared/cloud/uploads'
import { findMediaOfSession, type MediaFile, requireMedia, requireReadableMedia } from './media'

const MAX_NAME_LENGTH = 10_000

export function mediaRoutes(storage: ObjectStorage) {
  return userRouter()
    .patch('/media/:id', async (c) => {
      const { store, user } = c.var
      const { id, sessionId } = requireMedia(store, user.id, c.req.param('id'))
      const { name } = await readBody(c, { name: text(MAX_NAME_LENGTH, 1).regex(/\S/) })
      renameSession(store, user.id, sessionId, name)
      return c.json({ id, name })
    })
    .get('/media/:id', async (c) => {
      const { store, user } = c.var
      const { id, userId, file, kind, status, ...media } = requireReadableMedia(store, user.id, c.req.param('id'))
      const video = kind === 'audio' ? findMediaOfSession(store, userId, media.sessionId, 'video') : undefined
      const addressOf = async (file: MediaFile | null | undefined) =>
        file && (await storage.sizeOf(file.key)) !== null ? objectReadUrl(c, file.key, file.contentType) : undefined
      const downloadUrl = await addressOf(file)
      return c.json<Media>({
        id,
        status,
        session_id: media.sessionId,
        error_text: media.errorText,
        storage_path: file?.key ?? `transcript-only/${id}`,
        created_at: media.createdAt,
        deleted_at: media.deletedAt,
        downloadUrl,
        audioDownloadUrl: kind === 'audio' ? downloadUrl : undefined,
        // A file that the person brought may hold its picture itself.
        originalVideoUrl:
          (await addressOf(video?.file)) ?? (file?.contentType.startsWith('video/') ? downloadUrl : undefined),
      })
    })
}
