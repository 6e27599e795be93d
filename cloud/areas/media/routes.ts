import { userRouter } from '@cloud/areas/account/user-router'
import { renameSession } from '@cloud/areas/sessions/work-sessions'
import { objectReadUrl } from '@cloud/areas/storage/addresses'
import type { ObjectStorage } from '@cloud/areas/storage/object-storage'
import { readBody, text } from '@cloud/http/input'
import type { Media } from '@shared/cloud/uploads'
import { requireMedia } from './media'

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
      const { id, file, kind, status, ...media } = requireMedia(c.var.store, c.var.user.id, c.req.param('id'))
      const isStored = file && (await storage.sizeOf(file.key)) !== null
      const downloadUrl = isStored ? objectReadUrl(c, file.key, file.contentType) : undefined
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
      })
    })
}
