/** What a move can leave behind: old files that were in use, and half copies after a crash. */
import { existsSync } from 'node:fs'
import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { listModelStates } from '@main/database/models/model-states'
import { readSetting, writeSetting } from '@main/database/settings'
import type { Db } from '@main/database/statements'
import { parseList } from '@main/database/stored-json'
import { isSameFile } from '@main/offline/models/folder'
import { textsOf } from '@shared/json'

export const MOVING_SUFFIX = '.quorvel-moving'
const MODELS_DIR_CLEANUP_SETTING_KEY = 'offline_models_dir_cleanup'

export function readCleanupList(db: Db): string[] {
  return textsOf(parseList(readSetting(db, MODELS_DIR_CLEANUP_SETTING_KEY)))
}

export function addToCleanupList(db: Db, path: string): void {
  writeCleanupList(db, [...new Set([...readCleanupList(db), path])])
}

/** Deletes the listed files that `release` frees, never one that a row points at. Returns how many. */
export async function runCleanupList(db: Db, release: (path: string) => Promise<boolean>): Promise<number> {
  let deleted = 0
  for (const path of readCleanupList(db)) {
    if (existsSync(path) && !(await isModelFile(db, path))) {
      if (!(await release(path)) || !(await tryRemove(path))) continue
      deleted++
    }
    const rest = readCleanupList(db).filter((listed) => listed !== path)
    writeCleanupList(db, rest)
  }
  return deleted
}

export async function removeStaleMovingFiles(folder: string): Promise<number> {
  const names = await readdir(folder).catch(() => [])
  const removals = names.filter((name) => name.endsWith(MOVING_SUFFIX)).map((name) => tryRemove(join(folder, name)))
  return (await Promise.all(removals)).filter(Boolean).length
}

export function tryRemove(path: string): Promise<boolean> {
  return rm(path, { force: true }).then(
    () => true,
    () => false,
  )
}

async function isModelFile(db: Db, path: string): Promise<boolean> {
  const matches = listModelStates(db).map(({ file_path }) => file_path !== null && isSameFile(file_path, path))
  return (await Promise.all(matches)).includes(true)
}

function writeCleanupList(db: Db, paths: string[]): void {
  writeSetting(db, MODELS_DIR_CLEANUP_SETTING_KEY, JSON.stringify(paths))
}
