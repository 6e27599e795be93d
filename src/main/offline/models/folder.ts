/** The folder that new downloads go to. Where a model is, only its row says. */
import { mkdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { realpath, stat, statfs } from 'node:fs/promises'
import { basename, dirname, isAbsolute, join, relative } from 'node:path'
import { getSetting } from '@main/database/settings'
import { getUserDataDir } from '@main/shell'
import { errorMessage } from '@shared/errors'

type FolderProbe = { available: true } | { available: false; reason: string }
export type FreeBytesReader = (folder: string) => Promise<number | null>

interface ModelsDir {
  dir: string
  defaultDir: string
  isDefault: boolean
}

export function locateModelsDir(): ModelsDir {
  return resolveModelsDir(getUserDataDir(), getSetting('offline_models_dir'))
}

export function resolveModelsDir(userDataDir: string, setting: string | null): ModelsDir {
  const defaultDir = join(userDataDir, 'models')
  const isDefault = !setting || !isAbsolute(setting) || isSamePath(setting, defaultDir)
  return { dir: isDefault ? defaultDir : setting, defaultDir, isDefault }
}

/**
 * `create` is for the default folder and for one that was just chosen. Any other missing folder is on a drive that is
 * gone, and creating it would put it on the system disk, under the empty mount point.
 */
export function probeFolder(folder: string, { create = false, writeCheck = false } = {}): FolderProbe {
  try {
    if (create && !statSync(folder, { throwIfNoEntry: false })) mkdirSync(folder)
    if (!statSync(folder).isDirectory()) return { available: false, reason: 'not a folder' }
    if (writeCheck) {
      const file = join(folder, `.quorvel-write-check-${process.pid}`)
      writeFileSync(file, '')
      rmSync(file)
    }
    return { available: true }
  } catch (error) {
    return { available: false, reason: errorMessage(error) }
  }
}

/** Null when the figure cannot be read. */
export async function readFreeBytes(folder: string): Promise<number | null> {
  const volume = await statfs(folder).catch(() => null)
  return volume && volume.bavail * volume.bsize
}

/** As the platform compares paths; links are not followed. */
export function isSamePath(a: string, b: string): boolean {
  return relative(a, b) === ''
}

/** Whether deleting one path would delete the other, through a symbolic link or a second mount. Not so for hard links. */
export async function isSameFile(a: string, b: string): Promise<boolean> {
  const [first, second] = await Promise.all([a, b].map((path) => directoryEntryOf(path).catch(() => path)))
  return first === second
}

async function directoryEntryOf(path: string): Promise<string> {
  const real = await realpath(path)
  const { dev, ino } = await stat(dirname(real), { bigint: true })
  return `${dev}:${ino}:${basename(real)}`
}
