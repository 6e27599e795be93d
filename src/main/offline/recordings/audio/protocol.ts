/** Serves the sound of recordings to the pages' players. An address names a recording, never a path. */

import { readdir } from 'node:fs/promises'
import { basename, dirname, extname, join } from 'node:path'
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

type FindMedia = (db: Db, userId: UserId, id: string, version: string | null) => string | null | Promise<string | null>

export function registerLocalAudioProtocol(): Unsubscribe {
  return combineStops(
    route('transcript', findTranscriptMedia),
    route('staging', (db, userId, id, version) => {
      const row = getSyncRowByStagingId(db, userId, asStagingId(id))
      const current = row && findStagingMedia(db, row)
      return current && findVersion(current, version)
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
      const { pathname, searchParams } = new URL(request.url)
      const id = parseAudioId(pathname, kind)
      const userId = getCurrentUserId()
      const path = id && userId && (await findMedia(getDatabase(), userId, id, searchParams.get('v')))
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

/**
 * A player goes on with the address that it has, also after a trim. Parts of two files would make no sound, so it gets the
 * uncut file, which is kept beside the new one, or nothing.
 */
async function findVersion(current: OwnPath, version: string | null): Promise<string | null> {
  if (version === null || (await readFileVersion(current)) === version) return current
  const folder = dirname(current)
  const stem = basename(current, extname(current))
  for (const name of await readdir(folder)) {
    const path = join(folder, name)
    if (name.startsWith(`${stem}.`) && (await readFileVersion(path)) === version) return path
  }
  return null
}
