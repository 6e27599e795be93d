/** The sound and film of the recordings in the library, for the pages' players. */

import { readdir } from 'node:fs/promises'
import { basename, dirname, extname, join } from 'node:path'
import type { Db } from '@main/database/statements'
import type { OwnPath } from '@main/files/own-folders'
import { combineStops } from '@main/lifecycle'
import type { Unsubscribe } from '@shared/events'
import { asStagingId } from '@shared/ids'
import { mediaAddress } from '@shared/recordings/media-address'
import { refusal } from '@shared/results'
import { readFileVersion } from '../file-version'
import { findRecordingHere, type RecordingHere } from '../here'
import { findStagingMedia, findTranscriptMedia } from './find-media'
import { isVideoRecording } from './media-type'
import { serveMedia } from './serve-media'

export function registerLocalAudioProtocol(): Unsubscribe {
  return combineStops(
    serveMedia('transcript', (db, userId, { transcriptId }) => findTranscriptMedia(db, userId, transcriptId)),
    serveMedia('staging', (db, userId, { stagingId }, version) => {
      const row = findRecordingHere(db, userId, asStagingId(stagingId))
      const current = row && findStagingMedia(db, row)
      return current && findVersion(current, version)
    }),
  )
}

/** The address changes with the file, so that a player loads it again after a trim. */
export async function describeLocalAudio(db: Db, recording: RecordingHere) {
  const path = findStagingMedia(db, recording)
  const version = path && (await readFileVersion(path))
  if (!path || !version) return refusal('NOT_FOUND', 'The sound of this recording is not on this computer')
  const fileUrl = mediaAddress({ kind: 'staging', stagingId: recording.client_staging_id }, version)
  return { fileUrl, isVideo: await isVideoRecording(path) }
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
