/**
 * Beside the files of a recording that was sent lies what the account knows it by: the id of its row, and that of its
 * transcript once it has arrived. Should the database be lost, the account hears of no other recording.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { setImmediate } from 'node:timers/promises'
import { listLocalAudioPaths, stagingIdFromLocalAudioPath } from '@main/database/local/audio-paths'
import type { Db } from '@main/database/statements'
import { OWNER_ONLY_FILE } from '@main/files/whole-file'
import { getStagingPath } from '@main/offline/recordings/staging-file'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import type { StagingId, UserId } from '@shared/ids'

const log = createLogger('OfflineSyncService')

export function markSent(stagingId: StagingId, id: string): void {
  try {
    writeFileSync(getStagingPath(stagingId, '.sent'), id, { mode: OWNER_ONLY_FILE })
  } catch (error) {
    log.warn(`${stagingId} is sent without its mark:`, errorMessage(error))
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
    await setImmediate()
    const stagingId = stagingIdFromLocalAudioPath(path)
    const hasFile = (extension: string) => stagingId && existsSync(getStagingPath(stagingId, extension))
    if (stagingId && hasFile('.json') && !hasFile('.sent')) markSent(stagingId, id)
  }
}
