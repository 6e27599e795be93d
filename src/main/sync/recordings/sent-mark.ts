/**
 * Beside the files of a recording that was sent lies what the account knows it by: the id of its row, or that of its
 * transcript. Should the database be lost, the account hears of no other recording.
 */
import { existsSync, readFileSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { listLocalAudioPaths, stagingIdFromLocalAudioPath } from '@main/database/local/audio-paths'
import type { Db } from '@main/database/statements'
import { OWNER_ONLY_FILE } from '@main/files/whole-file'
import { getStagingPath } from '@main/offline/recordings/staging-file'
import { createLogger } from '@node/log'
import { errorCode, errorMessage } from '@shared/errors'
import type { StagingId, UserId } from '@shared/ids'

const log = createLogger('OfflineSyncService')

/** To be called before the first request: its answer may be lost. */
export async function markSent(stagingId: StagingId, id: string): Promise<void> {
  try {
    await writeFile(getStagingPath(stagingId, '.sent'), id, { flag: 'wx', mode: OWNER_ONLY_FILE })
  } catch (error) {
    if (errorCode(error) !== 'EEXIST') log.warn(`${stagingId} is sent without its mark:`, errorMessage(error))
  }
}

export function readSentMark(stagingId: StagingId): string | null {
  try {
    return readFileSync(getStagingPath(stagingId, '.sent'), 'utf8') || null
  } catch {
    return null
  }
}

/** An earlier version left no marks. */
export async function markArrivedRecordings(db: Db, userId: UserId): Promise<void> {
  for (const { server_transcript_id: id, local_audio_path: path } of listLocalAudioPaths(db, userId)) {
    const stagingId = stagingIdFromLocalAudioPath(path)
    if (stagingId && existsSync(getStagingPath(stagingId, '.json'))) await markSent(stagingId, id)
  }
}
