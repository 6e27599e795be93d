/** Serves the sound of recordings to the pages' players. An address names a recording, never a path. */

import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import { getDatabase } from '@main/database/connection'
import type { Db } from '@main/database/statements'
import { getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import type { OwnPath } from '@main/files/own-folders'
import { fileRangeResponse } from '@main/files/ranges'
import { combineStops } from '@main/lifecycle'
import { getCurrentUserId } from '@main/session'
import { getShell } from '@main/shell'
import { createLogger } from '@node/log'
import type { Unsubscribe } from '@shared/events'
import { asStagingId, type UserId } from '@shared/ids'
import { MEDIA_ROOT, mediaAddress, parseAudioId } from '@shared/recordings/media-address'
import { refusal } from '@shared/results'
import { readFileVersion } from '../file-version'
import { findStagingMedia, findTranscriptMedia } from './find-media'
import { isVideoRecording, mediaTypeOf } from './media-type'

const log = createLogger('local-audio')

/** A copy in the browser's cache would outlive the recording, and be played to the next person who signs in. */
const NEVER_CACHED = { 'Cache-Control': 'no-store' }

type FindMedia = (db: Db, userId: UserId, id: string) => OwnPath | null

export function registerLocalAudioProtocol(): Unsubscribe {
  return combineStops(
    route('transcript', findTranscriptMedia),
    route('staging', (db, userId, id) => {
      const row = getSyncRowByStagingId(db, userId, asStagingId(id))
      return row && findStagingMedia(db, row)
    }),
  )
}

/** The address changes with the file, so that a player loads it again after a trim. */
export async function describeLocalAudio(db: Db, row: OfflineSyncRow) {
  const path = findStagingMedia(db, row)
  const version = path && (await readFileVersion(path))
  if (!path || !version) return refusal('NOT_FOUND', 'The sound of this recording is not on this computer')
  const fileUrl = mediaAddress({ kind: 'staging', stagingId: row.client_staging_id }, version)
  return { fileUrl, isVideo: await isVideoRecording(path) }
}

/** Every refusal is the same 404: it does not tell whether somebody else has such a recording. */
function route(kind: 'transcript' | 'staging', findMedia: FindMedia): Unsubscribe {
  return getShell().pages.route(`${MEDIA_ROOT}${kind}/`, async (request) => {
    try {
      const id = parseAudioId(new URL(request.url).pathname, kind)
      const userId = getCurrentUserId()
      const path = id && userId && findMedia(getDatabase(), userId, id)
      if (path) {
        const headers = { ...NEVER_CACHED, 'Content-Type': await mediaTypeOf(path) }
        return await fileRangeResponse(request.headers.get('Range'), path, headers)
      }
    } catch (error) {
      log.warn('a recording could not be served:', error)
    }
    return new Response(null, { status: 404, headers: NEVER_CACHED })
  })
}
