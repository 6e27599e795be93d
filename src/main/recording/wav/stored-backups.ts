/*
 * Reads, repairs and deletes backups on behalf of pages, after checking whose they are and whether
 * they are still being written. Calls that take a path go through `parseOwnWav`, and calls that
 * take a session id ask `isOwnBackup`. `WavBackups` knows which page is writing which session, and
 * the deleting calls consult or close that writer where an active file is concerned. After a
 * deletion the session's unsaved sound is released and its owner forgotten once no file is left.
 */
import type { OrphanWav, WavCleanup, WavPart, WavRepair } from '@bridge/namespaces/wav-backups'
import { getDatabase } from '@main/database/connection'
import { isSavedWithoutAudio } from '@main/database/meetings/save-queue'
import { isSafeId, parseOwnPath } from '@main/files/own-folders'
import { createLogger } from '@node/log'
import { AppError, errorMessage } from '@shared/errors'
import type { ShellPage } from '@shell/api'
import { releaseUnsavedSound } from '../unsaved-sound'
import type { WavBackups } from '../wav-backups'
import { discardOrphanedRecording, discardWavsForSession, parseWavPath, type WavFile, wavPathOf } from './files'
import { repairOrphanWavHeader } from './header'
import { forgetOwnerIfDeleted, isOwnBackup } from './ownership'
import { readPart, readPatchedPart, scanOrphans } from './reading'

const log = createLogger('Meeting')

/** What pages may do with the backups on disk: only their own user's, and nothing that harms one being written. */
export class StoredBackups {
  constructor(private readonly backups: WavBackups) {}

  async scan(): Promise<OrphanWav[]> {
    const { folder } = this.backups
    const wavs = await scanOrphans(folder, (file) => !this.#isOpen(file) && isOwnBackup(file.sessionId))
    // The gaps are known to `WavBackups` by session and cannot be read from the file.
    return wavs.map((wav) => ({ ...wav, hasGaps: this.backups.hasGaps(wav.sessionId) }))
  }

  /** Rejects when the file cannot be read: a fault is never reported as missing sound. */
  async readOfSession(sessionId: string, offset: number): Promise<WavPart | null> {
    const path = isOwnBackup(sessionId) ? this.backups.pathOf(sessionId) : null
    if (!path) return null
    // Finalising may rename the file between the look-up and the read.
    const isRenamed = () => this.backups.pathOf(sessionId) !== path
    try {
      // Missing under the old name means another look-up, which ends when the path stays the same
      // or is null. The retry is returned without `await`, so its errors do not pass through the
      // `catch` below a second time.
      return (await readPatchedPart(path, offset)) ?? (isRenamed() ? this.readOfSession(sessionId, offset) : null)
    } catch (error) {
      if (isRenamed()) return this.readOfSession(sessionId, offset)
      log.warn('recover-for-session read failed for', path, error)
      throw error
    }
  }

  /**
   * Gives the bytes as they are on the disk, header included, whereas `readOfSession` corrects the
   * sizes in the first part.
   */
  async read(path: string, offset: number): Promise<WavPart | null> {
    const file = parseOwnWav(path)
    return file && readPart(file.path, offset)
  }

  async repair(path: string): Promise<WavRepair> {
    const file = parseOwnWav(path)
    // Another user's backup gets the same reply as a path outside the folder.
    if (!file) return { ok: false, reason: 'path_escape' }
    // The header of a growing file would be given sizes that the next append makes wrong.
    if (this.#isOpen(file)) return { ok: false, reason: 'recording' }
    return repairOrphanWavHeader(file.path).catch((error) => {
      log.warn('repair-orphan-wav failed:', error)
      return { ok: false, reason: 'io_error' }
    })
  }

  async discard(path: string): Promise<{ success: true } | null> {
    const file = parseOwnWav(path)
    if (!file || this.#isOpen(file)) return null
    // When this rejects, the sound stays unsaved and the owner stays recorded, as the steps below
    // are not reached.
    await discardOrphanedRecording(file.path)
    releaseUnsavedSound(file.sessionId)
    forgetOwnerIfDeleted(this.backups.folder, file.sessionId)
    return { success: true }
  }

  /** Returns how many files were deleted. */
  async discardSession(caller: ShellPage, sessionId: string): Promise<number> {
    if (!isSafeId(sessionId)) {
      log.warn('audio:discard-by-session rejected suspicious sessionId')
      return 0
    }
    const writingPage = this.backups.pageWriting(sessionId)
    // The page that is writing may discard its own recording; for any other page the recording
    // goes on.
    if (!isOwnBackup(sessionId) || (writingPage && writingPage !== caller)) return 0
    // Closes the writer before its file is deleted. A failed close is only logged, so that the
    // discard still goes ahead.
    if (writingPage) await this.backups.close(caller).catch((error) => log.warn('closing the WAV failed:', error))
    const deleted = await discardWavsForSession(sessionId, this.backups.folder)
    releaseUnsavedSound(sessionId)
    forgetOwnerIfDeleted(this.backups.folder, sessionId)
    return deleted
  }

  async cleanUpCompleted(sessionId: string): Promise<WavCleanup> {
    if (!isSafeId(sessionId)) return { deleted: false, reason: 'path_escape' }
    const { folder } = this.backups
    try {
      // Asked before anything is released or deleted: the meeting was saved without its audio, so
      // this file has to stay.
      if (isSavedWithoutAudio(getDatabase(), sessionId)) return { deleted: false, reason: 'only_copy' }
      // Does not depend on a file being there. A start that failed on a full disk left none, yet
      // its sound counts as unsaved until now.
      if (isOwnBackup(sessionId)) releaseUnsavedSound(sessionId)
      const deleted =
        isOwnBackup(sessionId) && (await discardOrphanedRecording(wavPathOf(folder, sessionId, 'completed')))
      // Another user's session ends here as well, with the same reply as a missing file.
      if (!deleted) return { deleted, reason: 'not_found' }
      // An active file of the same session is not deleted here, and while it exists the owner is
      // kept.
      forgetOwnerIfDeleted(folder, sessionId)
      return { deleted }
    } catch (error) {
      log.warn('cleanup-completed-wav failed:', error)
      return { deleted: false, reason: 'unlink_failed', error: errorMessage(error) }
    }
  }

  /**
   * A completed file does not count as open, even while its session is being written again to a
   * new active file.
   */
  #isOpen({ sessionId, state }: WavFile): boolean {
    return state === 'active' && this.backups.pageWriting(sessionId) !== null
  }
}

/**
 * For callers that have no null reply: the error's text reaches the page as the reason of the
 * failure.
 */
export function requireOwnWav(path: string): string {
  const file = parseOwnWav(path)
  if (!file) throw new AppError('BAD_INPUT', 'Path escape')
  return file.path
}

/**
 * Three checks in order: the path lies in the recordings folder, its name is that of a backup, and
 * the backup is not another user's. Callers must go on with the returned path and not with the one
 * they were given.
 */
function parseOwnWav(path: string): WavFile | null {
  const ownPath = parseOwnPath(path, ['recordings'])
  const file = ownPath && parseWavPath(ownPath)
  return file && isOwnBackup(file.sessionId) ? file : null
}
