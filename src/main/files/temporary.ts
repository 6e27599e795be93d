/** Scratch folders that only their owner can read. They lie in the profile, so no other instance sweeps them. */

import { mkdir, mkdtemp, readdir, rm } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import type { Service } from '@main/lifecycle'
import { getUserDataDir } from '@main/shell'
import { createLogger } from '@node/log'
import { OWNER_ONLY_FOLDER } from './whole-file'

const log = createLogger('Files')

const RUN_PREFIX = `${process.pid}-${Date.now().toString(36)}-`

export function startTemporaryFolders(): Service {
  return { afterStartUp: sweepTemporaryFolders }
}

/** Gives `work` a fresh folder and deletes it afterwards, however the work ends. */
export async function withTemporaryFolder<Result>(work: (folder: string) => Promise<Result>): Promise<Result> {
  const folder = await createTemporaryFolder()
  try {
    return await work(folder)
  } finally {
    await removeTemporaryFolder(folder)
  }
}

/** For files that outlive the call that makes them. The caller deletes it with `removeTemporaryFolder`. */
export async function createTemporaryFolder(label = ''): Promise<string> {
  await mkdir(temporaryRoot(), { recursive: true, mode: OWNER_ONLY_FOLDER })
  return mkdtemp(join(temporaryRoot(), RUN_PREFIX + label))
}

/** Whether `createTemporaryFolder` made this folder with this label, in this run or an earlier one. */
export function isTemporaryFolder(folder: string, label: string): boolean {
  return dirname(resolve(folder)) === resolve(temporaryRoot()) && basename(folder).includes(label)
}

/** Deletes what earlier runs left behind when they were cut short. */
export async function sweepTemporaryFolders(): Promise<void> {
  const names = await readdir(temporaryRoot()).catch(() => [])
  for (const name of names) {
    if (!name.startsWith(RUN_PREFIX)) await removeTemporaryFolder(join(temporaryRoot(), name))
  }
}

function temporaryRoot(): string {
  return join(getUserDataDir(), 'temporary')
}

/** Never throws. */
export async function removeTemporaryFolder(folder: string): Promise<void> {
  await rm(folder, { recursive: true, force: true, maxRetries: 5 }).catch((error: unknown) => {
    log.warn('could not delete a temporary folder:', error)
  })
}
