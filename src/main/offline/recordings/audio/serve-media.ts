/** Serves what is kept on this computer to its owner's pages. An address names a thing by its id, never by a path. */
import { getDatabase } from '@main/database/connection'
import type { Db } from '@main/database/statements'
import { fileRangeResponse } from '@main/files/ranges'
import { getCurrentUserId } from '@main/session'
import { getShell } from '@main/shell'
import { createLogger } from '@node/log'
import type { Unsubscribe } from '@shared/events'
import type { UserId } from '@shared/ids'
import { type LocalMedia, MEDIA_ROOT, parseMediaAddress } from '@shared/recordings/media-address'
import { mediaTypeOf } from './media-type'

const log = createLogger('local-media')

/** A copy in the browser's cache would outlive the recording, and be played to the next person who signs in. */
const NEVER_CACHED = { 'Cache-Control': 'no-store' }

/** `find` returns a file that this user may have. Every refusal is the same 404: it does not tell whether somebody else has it. */
export function serveMedia<Kind extends LocalMedia['kind']>(
  kind: Kind,
  find: (
    db: Db,
    userId: UserId,
    media: Extract<LocalMedia, { kind: Kind }>,
    version: string | null,
  ) => string | null | Promise<string | null>,
): Unsubscribe {
  return getShell().pages.route(`${MEDIA_ROOT}${kind}/`, async (request) => {
    try {
      const { pathname, searchParams } = new URL(request.url)
      const media = parseMediaAddress(pathname, kind)
      const userId = getCurrentUserId()
      const path = media && userId && (await find(getDatabase(), userId, media, searchParams.get('v')))
      if (path) {
        const headers = { ...NEVER_CACHED, 'Content-Type': await mediaTypeOf(path) }
        return await fileRangeResponse(request.headers.get('Range'), path, headers)
      }
    } catch (error) {
      log.warn(`a ${kind} could not be served:`, error)
    }
    return new Response(null, { status: 404, headers: NEVER_CACHED })
  })
}
