/** The two files that keep what a live meeting's page holds only in memory. They lie beside the WAV backups. */
import { mkdirSync, readFileSync, unlinkSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { OWNER_ONLY_FILE, OWNER_ONLY_FOLDER, writeWholeFileSync } from '@main/files/whole-file'
import { errorCode } from '@shared/errors'

/** Such an id cannot lead out of the folder. */
export function isSessionId(id: unknown): id is string {
  return typeof id === 'string' && /^[\w-]{1,200}$/.test(id)
}

export function liveStatePathOf(folder: string, meetingId: string): string {
  return join(folder, `live-state-${meetingId}.json`)
}

export function turnsPathOf(folder: string, meetingId: string): string {
  return join(folder, `transcript-${meetingId}.json`)
}

/** Null for any other file. */
export function meetingIdOfFile(name: string): string | null {
  return /^(?:live-state|transcript)-([\w-]+)\.json$/.exec(name)?.[1] ?? null
}

/** Synchronous, so that two saves never interleave and a discard is never overtaken by an earlier save. */
export function writeBackupFile(path: string, text: string): void {
  mkdirSync(dirname(path), { recursive: true, mode: OWNER_ONLY_FOLDER })
  writeWholeFileSync(path, text, { mode: OWNER_ONLY_FILE })
}

/** Null when there is no such file. */
export function readBackupFile(path: string): string | null {
  try {
    return readFileSync(path, 'utf8')
  } catch (error) {
    if (errorCode(error) === 'ENOENT') return null
    throw error
  }
}

/** Returns whether there was a file. */
export function deleteBackupFile(path: string): boolean {
  try {
    unlinkSync(path)
    return true
  } catch (error) {
    if (errorCode(error) === 'ENOENT') return false
    throw error
  }
}
