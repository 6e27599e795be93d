/** Where the sound of a recording lies. Only a file inside the staging folder is ever returned. */

import { dirname, join } from 'node:path'
import type { MediaReference } from '@bridge/namespaces/offline/media'
import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import { getLocalAudioPath } from '@main/database/local/audio-paths'
import type { Db } from '@main/database/statements'
import { backfillStagingAudioPath } from '@main/database/sync/pending-sync'
import { existingFile, type OwnPath, parseOwnPath } from '@main/files/own-folders'
import { createLogger } from '@node/log'
import type { UserId } from '@shared/ids'
import { findRecordingHere } from '../here'
import { parseStagingPath } from '../staging-file'
import { VIDEO_EXTENSIONS } from './media-type'

const log = createLogger('offline:queue')

const RECORDED_EXTENSIONS = ['.wav', '.webm', '.m4a', '.mp3', '.ogg', '.opus', '.flac']
/** An imported file keeps its extension. */
const IMPORTED_EXTENSIONS = [...VIDEO_EXTENSIONS, '.mkv', '.aac', '.wma', '.aiff', '.aif', '.amr']

type Located = Pick<OfflineSyncRow, 'user_id' | 'client_staging_id' | 'staging_json_path' | 'staging_audio_path'>

export function findStagingMedia(db: Db, row: Located): OwnPath | null {
  const named = parseStagingPath(row.staging_audio_path, row.client_staging_id)
  return existingFile(named) ?? resolveStagingAudioFromJsonPath(db, row)
}

/** The sound that was kept here of a recording that went to the cloud. */
export function findTranscriptMedia(db: Db, userId: UserId, serverTranscriptId: string): OwnPath | null {
  return existingFile(parseOwnPath(getLocalAudioPath(db, userId, serverTranscriptId), ['offline-staging']))
}

/** Null when the user has no such recording, or its file is not on this computer. */
export function findReferencedMedia(
  db: Db,
  userId: UserId,
  { stagingId, transcriptId = '' }: MediaReference,
): OwnPath | null {
  if (!stagingId) return findTranscriptMedia(db, userId, transcriptId)
  const row = findRecordingHere(db, userId, stagingId)
  return row && findStagingMedia(db, row)
}

function resolveStagingAudioFromJsonPath(db: Db, row: Located): OwnPath | null {
  const { user_id: userId, client_staging_id: stagingId } = row
  const path = [...RECORDED_EXTENSIONS, ...IMPORTED_EXTENSIONS]
    .map((extension) => parseStagingPath(join(dirname(row.staging_json_path), stagingId + extension), stagingId))
    .find(existingFile)
  try {
    if (path) backfillStagingAudioPath(db, userId, stagingId, path)
  } catch (error) {
    log.warn(`the media path of ${stagingId} was not stored:`, error)
  }
  return path ?? null
}
