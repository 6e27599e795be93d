/**
 * The files that exist only to be transcribed: downloads and test recordings. They are not among the temporary folders,
 * which are emptied at every start, because a waiting job outlives a restart.
 */
import { randomUUID } from 'node:crypto'
import { existsSync, readdirSync } from 'node:fs'
import { mkdir, rm } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { OWNER_ONLY_FOLDER } from '@main/files/whole-file'
import { getUserDataDir } from '@main/shell'
import { createLogger } from '@node/log'

const log = createLogger('OfflineTranscribeQueue')

export const DEFAULT_EXTENSION = '.webm'

/** Returns the path for a new file, which has the extension of `nameHint`. If `fill` throws, the file is deleted. */
export async function createJobFile(nameHint: string | undefined, fill: (path: string) => Promise<void>) {
  await mkdir(jobFilesFolder(), { recursive: true, mode: OWNER_ONLY_FOLDER })
  const path = join(jobFilesFolder(), randomUUID() + extensionOf(nameHint))
  try {
    await fill(path)
    return path
  } catch (error) {
    await removeJobFile(path)
    throw error
  }
}

export function extensionOf(name: string | undefined): string {
  return name?.match(/\.\w{1,8}$/)?.[0].toLowerCase() ?? DEFAULT_EXTENSION
}

export function isJobFile(path: string): boolean {
  return dirname(resolve(path)) === resolve(jobFilesFolder())
}

/** Leaves any other file alone, such as the person's own. Never throws. */
export async function removeJobFile(path: string): Promise<void> {
  if (!isJobFile(path)) return
  await rm(path, { force: true }).catch((error: unknown) => log.warn('could not delete the file of a job:', error))
}

/** The folder is read before this returns, so a file that is created afterwards stays. */
export async function removeJobFilesExcept(keptPaths: string[]): Promise<void> {
  const folder = jobFilesFolder()
  const paths = existsSync(folder) ? readdirSync(folder).map((name) => join(folder, name)) : []
  await Promise.all(paths.filter((path) => !keptPaths.includes(path)).map(removeJobFile))
}

function jobFilesFolder(): string {
  return join(getUserDataDir(), 'quorvel-hub-capture')
}
