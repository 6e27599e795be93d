/** The names of WAV backups and of their markers, and their deletion. */
import { existsSync, lstatSync } from 'node:fs'
import { rm, stat, unlink, writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import type { OrphanWav } from '@bridge/namespaces/wav-backups'
import { isSafeId, parseOwnPath } from '@main/files/own-folders'
import { OWNER_ONLY_FILE } from '@main/files/whole-file'
import { createLogger } from '@node/log'
import { WAV_HEADER_BYTES } from '@shared/audio/wav'
import { errorCode } from '@shared/errors'
import { type Milliseconds, type Seconds, toMilliseconds } from '@shared/time/durations'

const log = createLogger('Meeting')

type WavState = OrphanWav['state']

const WAV_STATES: WavState[] = ['active', 'completed']

export interface WavFile {
  path: string
  sessionId: string
  state: WavState
}

export function wavPathOf(folder: string, sessionId: string, state: WavState): string {
  return join(folder, `${state}-${sessionId}.wav`)
}

/** Null for any other file: screen recordings lie in the same folder. */
export function parseWavPath(path: string): WavFile | null {
  const [, state, sessionId] = /^(active|completed)-(.+)\.wav$/.exec(basename(path)) ?? []
  return isSafeId(sessionId) ? { path, sessionId, state: state as WavState } : null
}

/** Whether it is one of ours. A file of the person's may have such a name too. */
export function isWavBackup(path: string): boolean {
  return parseWavPath(parseOwnPath(path, ['recordings']) ?? '') !== null
}

/** A WAV file is last written at its Stop. One that a crash has cut off is as long as its sound. */
export async function readEndOfWav(path: string, duration: Seconds): Promise<Milliseconds> {
  const { birthtimeMs, mtimeMs } = await stat(path)
  // Not every file system knows when a file was made.
  const isCutOff = parseWavPath(path)?.state === 'active' && birthtimeMs > 0
  return Math.round(isCutOff ? birthtimeMs + toMilliseconds(duration) : mtimeMs)
}

/** A header alone counts as nothing. `preferred` decides when the session has both files. */
export function findWavWithSound(folder: string, sessionId: string, preferred: WavState): string | null {
  const withSound = existingWavsOf(folder, sessionId).filter((path) => lstatSync(path).size > WAV_HEADER_BYTES)
  return withSound.find((path) => path === wavPathOf(folder, sessionId, preferred)) ?? withSound[0] ?? null
}

/** Without links, which could lead out of the folder. */
export function existingWavsOf(folder: string, sessionId: string): string[] {
  if (!isSafeId(sessionId)) return []
  const paths = WAV_STATES.map((state) => wavPathOf(folder, sessionId, state))
  return paths.filter((path) => lstatSync(path, { throwIfNoEntry: false })?.isFile())
}

/** The person has discarded the recording and may still undo that. */
export async function markDiscardPending(path: string): Promise<void> {
  await writeFile(markerOf(path), '', { mode: OWNER_ONLY_FILE })
}

/** A recording is often marked just before it is finalised, and the caller still knows it by its old name. */
export async function clearDiscardPending(path: string): Promise<void> {
  await Promise.all(markersOf(path).map((marker) => rm(marker, { force: true })))
}

export function isDiscardPending(path: string): boolean {
  return markersOf(path).some(existsSync)
}

/** Deletes the file and its marker. Returns whether there was a file. */
export async function discardOrphanedRecording(path: string): Promise<boolean> {
  const existed = await unlink(path).then(
    () => true,
    (error) => (errorCode(error) === 'ENOENT' ? false : Promise.reject(error)),
  )
  await clearDiscardPending(path).catch((error) => log.warn('discardWavsForSession: marker unlink failed', error))
  return existed
}

/** Returns how many files were deleted. */
export async function discardWavsForSession(sessionId: string, folder: string): Promise<number> {
  let deleted = 0
  for (const path of existingWavsOf(folder, sessionId)) {
    try {
      if (await discardOrphanedRecording(path)) deleted++
      log.info('discardWavsForSession: deleted', basename(path))
    } catch (error) {
      log.warn('discardWavsForSession: unlink failed', error)
    }
  }
  return deleted
}

function markerOf(path: string): string {
  return `${path}.discard-pending`
}

/** Under both names that the file can have. */
function markersOf(path: string): string[] {
  const file = parseWavPath(path)
  if (!file) return [markerOf(path)]
  return WAV_STATES.map((state) => markerOf(wavPathOf(dirname(path), file.sessionId, state)))
}
