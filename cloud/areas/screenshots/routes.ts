import { Readable } from 'node:stream'
import { userRouter } from '@cloud/areas/account/user-router'
import { requireMedia } from '@cloud/areas/media/media'
import { objectReadUrl } from '@cloud/areas/storage/addresses'
import type { ObjectStorage } from '@cloud/areas/storage/object-storage'
import { readBody, text } from '@cloud/http/input'
import { invalid, notFound } from '@cloud/http/refusal'
import type { CloudScreenshot } from '@shared/cloud/transcripts'
import * as z from 'zod'
import { deleteScreenshot, findScreenshotId, insertScreenshot, listScreenshots } from './screenshots'

const PICTURE = /^data:(image\/(png|jpeg|webp|gif));base64,([a-z\d+/]+=*)$/i
const pixels = z.number().int().min(0).max(100_000)

export function screenshotRoutes(storage: ObjectStorage) {
  return userRouter()
    .get('/screenshot/:id', (c) => {
      const found = listScreenshots(c.var.store, c.var.user.id, c.req.param('id'))
      const screenshots = found.map<CloudScreenshot>(({ key, contentType, ...screenshot }) => ({
        ...screenshot,
        url: key,
        presignedUrl: objectReadUrl(c, key, contentType),
      }))
      return c.json({ success: true, screenshots })
    })

    .post('/screenshot/media/:id', async (c) => {
      const { store, user } = c.var
      const { sessionId } = requireMedia(store, user.id, c.req.param('id'))
      const {
        imageData,
        idempotencyKey = null,
        ...place
      } = await readBody(c, {
        idempotencyKey: text(200, 1).optional(),
        imageData: z.string(),
        timestamp: z.number().min(0),
        width: pixels,
        height: pixels,
      })
      const [, contentType = '', extension = '', data = ''] = PICTURE.exec(imageData) ?? []
      if (!data) throw invalid('imageData must be a picture as a data address')
      const findEarlier = () => idempotencyKey && findScreenshotId(store, sessionId, idempotencyKey)
      const earlier = findEarlier()
      if (earlier) return c.json({ success: true, screenshotId: earlier })
      const key = storage.newKey(`screenshot.${extension}`)
      await storage.put(key, Readable.from([Buffer.from(data, 'base64')]))
      // A repeat may have overtaken this request while the picture was stored.
      const meanwhile = findEarlier()
      if (meanwhile) {
        await storage.remove(key)
        return c.json({ success: true, screenshotId: meanwhile })
      }
      const stored = { ...place, key, contentType: contentType.toLowerCase(), idempotencyKey }
      return c.json({ success: true, screenshotId: insertScreenshot(store, sessionId, stored) })
    })

    .delete('/screenshot/:id', (c) => {
      if (!deleteScreenshot(c.var.store, c.var.user.id, c.req.param('id'))) throw notFound('Screenshot')
      return c.json({ success: true })
    })
}
