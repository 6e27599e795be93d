import { readdir } from 'node:fs/promises'
import { getMeetingSession } from '@main/database/meetings/meeting-sessions'
import { isMeetingSaved } from '@main/database/meetings/save-queue'
import type { Db } from '@main/database/statements'
import { errorCode } from '@shared/errors'
import { meetingIdOfFile } from './files'
import { discardTurnsBackup } from './turns-backup'

/** The words of a meeting that was saved or discarded must not stay readable here. A crash can leave them behind. */
export async function sweepFinishedMeetings(db: Db, folder: string): Promise<void> {
  const names = await readdir(folder).catch((error) => (errorCode(error) === 'ENOENT' ? [] : Promise.reject(error)))
  for (const id of new Set(names.flatMap((name) => meetingIdOfFile(name) ?? []))) {
    if (!getMeetingSession(db, id) || isMeetingSaved(db, id)) discardTurnsBackup(folder, id)
  }
}
