/** The guard between a path or id from outside and the folders in which the application keeps recordings. */
import { lstatSync, realpathSync, statSync } from 'node:fs'
import { basename, dirname, isAbsolute, join, resolve, sep } from 'node:path'
import { getUserDataDir } from '@main/shell'
import { errorCode } from '@shared/errors'

const OWN_FOLDERS = ['recordings', 'offline-staging', 'meeting', 'sync-video'] as const

type OwnFolder = (typeof OWN_FOLDERS)[number]

/** A real path inside one of our folders. Only this module makes one. */
export type OwnPath = string & { readonly brand: 'OwnPath' }

export function getOwnFolder(folder: OwnFolder): string {
  return join(getUserDataDir(), folder)
}

/** Null for anything that is not inside one of `folders` once links are followed. The file need not exist yet. */
export function parseOwnPath(path: unknown, folders: readonly OwnFolder[] = OWN_FOLDERS): OwnPath | null {
  if (typeof path !== 'string' || !isAbsolute(path)) return null
  try {
    const real = realPathOf(resolve(path))
    return folders.some((folder) => real.startsWith(realPathOf(getOwnFolder(folder)) + sep)) ? (real as OwnPath) : null
  } catch {
    return null
  }
}

/** The path if a file lies there, else null. */
export function existingFile(path: OwnPath | null): OwnPath | null {
  return path && statSync(path, { throwIfNoEntry: false })?.isFile() ? path : null
}

/** Whether an id can be a file's name, or a part of one, without leading anywhere else. */
export function isSafeId(id: unknown): id is string {
  return typeof id === 'string' && /^\w[\w.-]{0,199}$/.test(id) && !id.includes('..')
}

function realPathOf(path: string): string {
  try {
    return realpathSync(path)
  } catch (error) {
    const isDanglingLink = lstatSync(path, { throwIfNoEntry: false }) !== undefined
    if (errorCode(error) !== 'ENOENT' || isDanglingLink || dirname(path) === path) throw error
    return join(realPathOf(dirname(path)), basename(path))
  }
}
