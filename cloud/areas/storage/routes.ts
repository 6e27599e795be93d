import { invalid, notFound, Refusal } from '@cloud/http/refusal'
import { openRouter } from '@cloud/http/router'
import { sendFile } from '@cloud/http/send-file'
import { assertSigned } from './addresses'
import type { ObjectStorage } from './object-storage'

/** The uploader names the type. As any other, an object could be a page of the service's origin. */
const MEDIA_TYPE = /^((audio|video)\/[\w.+-]+|image\/(png|jpeg|webp|gif))(?=;|$)/

export function storageRoutes(storage: ObjectStorage) {
  return openRouter()
    .get('/objects/:key', async (c) => {
      assertSigned(c, 'GET')
      c.header('X-Content-Type-Options', 'nosniff')
      const reply = await sendFile(c, storage.pathOf(c.req.param('key')), c.req.query('type')?.match(MEDIA_TYPE)?.[0])
      if (!reply) throw notFound('Object')
      return reply
    })

    .put('/objects/:key', async (c) => {
      assertSigned(c, 'PUT')
      if (c.req.header('Content-Type')?.toLowerCase() !== c.req.query('type')?.toLowerCase()) {
        throw new Refusal(403, 'BAD_SIGNATURE', 'This address was signed for another content type')
      }
      if (c.req.header('Content-Length') !== c.req.query('size'))
        throw invalid('The file has another size than was named')
      await storage.put(c.req.param('key'), c.env.incoming)
      return c.body(null)
    })

    .put('/uploads/:uploadId/:partNumber', async (c) => {
      assertSigned(c, 'PUT')
      const { uploadId, partNumber } = c.req.param()
      return c.body(null, 200, { ETag: await storage.putPart(uploadId, Number(partNumber), c.env.incoming) })
    })
}
