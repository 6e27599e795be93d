import { userRouter } from '@cloud/areas/account/user-router'
import { renameSession } from '@cloud/areas/sessions/work-sessions'
import { objectReadUrl } from '@cloud/areas/storage/addresses'
import type { ObjectStorage } from '@cloud/areas/storage/object-storage'
import { readBody, text } from '@cloud/http/input'
import type { Media } from '@shared/cloud/uploads'
import type { Seconds } from '@shared/time/durations'
import {
  findKeptRange,
  findMediaOfSession,
  type MediaFile,
  requireMedia,
  requireReadableMedia,
  type StoredMedia,
} from './media'

const MAX_NAME_LENGTH = 10_000

const CUT_SOUND_TYPE = 'audio/mp4'

/** `findCutSound` gives the key of a copy that is silent outside the range. While that is made, nothing lies there. */
export function mediaRoutes(
  storage: ObjectStorage,
  findCutSound: (media: StoredMedia, kept: { startSec: Seconds; endSec: Seconds }) => string,
) {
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
      const found = requireReadableMedia(store, user.id, c.req.param('id'))
      const { id, userId, file, kind, status, ...media } = found
      const video = kind === 'audio' ? findMediaOfSession(store, userId, media.sessionId, 'video') : undefined
      // What the owner cut off is not for others to hear or see.
      const kept = userId === user.id ? undefined : findKeptRange(store, found)
      const addressOf = async (file: MediaFile | null | undefined) =>
        file && (await storage.sizeOf(file.key)) !== null ? objectReadUrl(c, file.key, file.contentType) : undefined
      const downloadUrl =
        kept && file ? objectReadUrl(c, findCutSound(found, kept), CUT_SOUND_TYPE) : await addressOf(file)
      return c.json<Media>({
        id,
        status,
        session_id: media.sessionId,
        error_text: media.errorText,
        storage_path: file?.key ?? `transcript-only/${id}`,
        created_at: media.createdAt,
        deleted_at: media.deletedAt,
        downloadUrl,
        audioDownloadUrl: kind === 'audio' || kept ? downloadUrl : undefined,
        // A file that the person brought may hold its picture itself.
        originalVideoUrl: kept
          ? undefined
          : ((await addressOf(video?.file)) ?? (file?.contentType.startsWith('video/') ? downloadUrl : undefined)),
      })
    })
}
