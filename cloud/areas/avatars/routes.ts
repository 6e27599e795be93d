import { readFile } from 'node:fs/promises'
import { userRouter } from '@cloud/areas/account/user-router'
import { setAvatarUrl } from '@cloud/areas/account/users'
import { objectWriteUrl } from '@cloud/areas/storage/addresses'
import type { ObjectStorage } from '@cloud/areas/storage/object-storage'
import { readBody, text } from '@cloud/http/input'
import { notFound } from '@cloud/http/refusal'
import { AVATAR_TYPES, type AvatarUploadReply, MAX_AVATAR_BYTES } from '@shared/cloud/account'
import * as z from 'zod'

/**
 * The picture of an account. It is uploaded like any file and then kept as a data address in the profile: a signed
 * address would run out in the copies that computers keep of it.
 */
export function avatarRoutes(storage: ObjectStorage) {
  return userRouter()
    .post('/profiles/me/avatar-upload-url', async (c) => {
      const { contentType, sizeBytes } = await readBody(c, {
        contentType: z.enum(AVATAR_TYPES),
        sizeBytes: z.int().min(1).max(MAX_AVATAR_BYTES),
      })
      const object = storage.newKey(`avatar.${contentType.replace('image/', '')}`)
      const signature = c.var.tokens.signatureOf(ownedKey(c.var.user.id, object))
      const reply: AvatarUploadReply = {
        uploadUrl: objectWriteUrl(c, object, contentType, sizeBytes),
        key: `${object}/${signature}`,
      }
      return c.json(reply)
    })

    .patch('/profiles/me/avatar', async (c) => {
      const { key } = await readBody(c, { key: text(200, 1) })
      const [object = '', signature = ''] = key.split('/')
      // Without it, the key of any file would do, and that file is deleted here.
      if (!c.var.tokens.isSignatureOf(ownedKey(c.var.user.id, object), signature)) throw notFound('Picture')
      const picture = await readFile(storage.pathOf(object)).catch(() => Promise.reject(notFound('Picture')))
      const [, extension] = object.split('.')
      setAvatarUrl(c.var.store, c.var.user.id, `data:image/${extension};base64,${picture.toString('base64')}`)
      await storage.remove(object)
      return c.json({ success: true })
    })
}

function ownedKey(userId: string, object: string): string {
  return `avatar ${userId} ${object}`
}
