/** Scratch folders that only their owner can read. They lie in the profile, so no other instance sweeps them. */

import { mkdir, mkdtemp, readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { Service } from '@main/lifecycle'
import { createLogger } from '@main/log'
import { getUserDataDir } from '@main/shell'
import { OWNER_ONLY_FOLDER } from './whole-file'

const log = createLogger('Files')

const RUN_PREFIX = `${process.pid}-${Date.now().toString(36)}-`

export function startTemporaryFolders(): Service {
  return { afterStartUp: sweepTemporaryFolders }
}

/** Gives `work` a fresh folder and deletes it afterwards, however the work ends. */
export async function withTemporaryFolder<Result>(work: (folder: string) => Promise<Result>): Promise<Result> {
  await mkdir(temporaryRoot(), { recursive: true, mode: OWNER_ONLY_FOLDER })
  const folder = await mkdtemp(join(temporaryRoot(), RUN_PREFIX))
  try {
    return await work(folder)
  } finally {
    await removeFolder(folder)
  }
}

/** Deletes what earlier runs left behind when they were cut short. */
export async function sweepTemporaryFolders(): Promise<void> {
  const names = await readdir(temporaryRoot()).catch(() => [])
  for (const name of names) {
    if (!name.startsWith(RUN_PREFIX)) await removeFolder(join(temporaryRoot(), name))
  }
}

function temporaryRoot(): string {
  return join(getUserDataDir(), 'temporary')
}

async function removeFolder(folder: string): Promise<void> {
  await rm(folder, { recursive: true, force: true }).catch((error: unknown) => {
    log.warn('could not delete a temporary folder:', error)
  })
}
