import { join } from 'node:path'
import { notFound } from '@cloud/http/refusal'
import { openRouter } from '@cloud/http/router'
import { sendFile } from '@cloud/http/send-file'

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
    const type = name.endsWith('.json') ? 'application/json' : 'application/gzip'
    const reply = await sendFile(c, join(feedFolder, target, name), type)
    if (!reply) throw notFound('Update')
    return reply
  })
}
