import { getDatabase } from '@main/database/connection'
import type { Db } from '@main/database/statements'
import { getUploadedSessionsAwaitingRelease, updateSession } from '@main/database/uploads/recording-sessions'
import { createLogger } from '@node/log'
import type { RecordingSessionRow } from '@shared/recordings/session-row'
import { MINUTE } from '@shared/time/durations'
import { removeSessionFolder } from './discard'
import { ownedTempDir } from './session-files'

const log = createLogger('ScreenRecordingManager')

/** Finds a transcription on this computer that still reads a file in the folder. */
export type FindReader = (db: Db, folder: string) => { jobId: string; path: string } | null

/** Deletes the folder of a recording that is in the cloud, as soon as nothing here needs it. */
export class UploadedFolders {
  #timer: NodeJS.Timeout | undefined

  constructor(private readonly findReader: FindReader) {}

  /** Returns whether the folder is gone. One that is still read is tried again every minute, and at the next start. */
  async release(session: RecordingSessionRow): Promise<boolean> {
    const folder = ownedTempDir(session.temp_dir)
    if (!folder) return false
    const reader = this.findReader(getDatabase(), folder)
    if (reader) {
      log.warn(`Keeping the files of ${session.session_id}: local job ${reader.jobId} still reads ${reader.path}`)
      this.#timer ??= setInterval(() => void this.releaseHeldUploads(), MINUTE)
      return false
    }
    await removeSessionFolder(session)
    updateSession(getDatabase(), session.user_id, session.session_id, { files_released_at: Date.now() })
    return true
  }

  async releaseHeldUploads(): Promise<void> {
    let heldCount = 0
    for (const session of getUploadedSessionsAwaitingRelease(getDatabase())) {
      if (ownedTempDir(session.temp_dir) && !(await this.release(session))) heldCount++
    }
    if (heldCount === 0) this.stop()
  }

  stop(): void {
    clearInterval(this.#timer)
    this.#timer = undefined
  }
}
