import { open } from 'node:fs/promises'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { notFound } from '@cloud/http/refusal'
import { openRouter } from '@cloud/http/router'
import { errorCode } from '@shared/errors'

const TARGET = /^[a-z0-9-]+$/
const FEED_FILE = /^(latest\.json|\d+\.\d+\.\d+\.tar\.gz)$/

/**
 * The update feed: what `npm run package` made, handed out as it is and without sign-in. To publish, copy it into
 * `feedFolder`, the package before `latest.json`. The service holds no signing key, so it cannot forge an update.
 */
export function updateRoutes(feedFolder: string) {
  return openRouter().get('/:target/:name', async (c) => {
    const { target, name } = c.req.param()
    if (!TARGET.test(target) || !FEED_FILE.test(name)) throw notFound('Update')
    const file = await open(join(feedFolder, target, name)).catch((error: unknown) => {
      throw errorCode(error) === 'ENOENT' ? notFound('Update') : error
    })
    const { size } = await file.stat()
    return c.body(Readable.toWeb(file.createReadStream()) as ReadableStream, 200, {
      'Content-Type': name.endsWith('.json') ? 'application/json' : 'application/gzip',
      'Content-Length': String(size),
    })
  })
}
