/**
 * An installed copy, as `scripts/package.mjs` lays it out:
 *
 *     quorvel.mjs          starts the version that `current` names
 *     current
 *     versions/1.2.3/      one whole application, with its `installed.json`
 *
 * A version appears by one rename and becomes current by another, so a crash at any point leaves a copy that starts.
 */

import { existsSync, readFileSync } from 'node:fs'
import { mkdir, mkdtemp, readdir, rm, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { writeWholeFileSync } from '@main/files/whole-file'
import { renameWithRetry } from '@node/rename-with-retry'
import { DAY } from '@shared/time/durations'
import { refuseUpdate } from './refusal'
import { compareVersions, isVersion, readRelease } from './release'
import { unpack } from './unpack'

const SCRATCH_PREFIX = '.scratch-'

export class InstalledVersions {
  readonly #versionsFolder: string
  readonly #currentFile: string

  constructor(applicationFolder: string) {
    this.#versionsFolder = dirname(applicationFolder)
    this.#currentFile = join(dirname(this.#versionsFolder), 'current')
  }

  has(version: string): boolean {
    return existsSync(join(this.#versionsFolder, version))
  }

  /** Puts a version beside the running one. `download` writes its package to the file it is given. */
  add(version: string, download: (file: string) => Promise<void>): Promise<void> {
    return this.#withScratchFolder(async (scratch) => {
      const archive = join(scratch, 'package.tar.gz')
      const folder = join(scratch, 'application')
      await download(archive)
      await mkdir(folder)
      await unpack(archive, folder)
      const isWhole = readRelease(folder)?.version === version && existsSync(join(folder, 'main', 'index.js'))
      if (!isWhole) throw refuseUpdate('UPDATE_DAMAGED')
      // Another profile that runs from this copy may have been quicker.
      if (!this.has(version)) await renameWithRetry(folder, join(this.#versionsFolder, version))
    })
  }

  /** The next start runs this version, unless a newer one is current by now. */
  makeCurrent(version: string): void {
    if (!this.has(version)) throw refuseUpdate('UPDATE_DAMAGED')
    const current = readFileSync(this.#currentFile, 'utf8').trim()
    if (compareVersions(version, current) > 0) writeWholeFileSync(this.#currentFile, `${version}\n`)
  }

  /** Deletes abandoned downloads, and old versions except the last, from which another profile may still run. */
  async sweep(runningVersion: string): Promise<void> {
    const names = await readdir(this.#versionsFolder)
    const older = names.filter((name) => isVersion(name) && compareVersions(name, runningVersion) < 0)
    for (const version of older.sort(compareVersions).slice(0, -1)) {
      await this.#withScratchFolder((scratch) =>
        renameWithRetry(join(this.#versionsFolder, version), join(scratch, version)),
      )
    }
    for (const name of names.filter((each) => each.startsWith(SCRATCH_PREFIX))) {
      const folder = join(this.#versionsFolder, name)
      if (Date.now() - (await stat(folder)).mtimeMs > DAY) await rm(folder, { recursive: true, force: true })
    }
  }

  async #withScratchFolder(work: (scratch: string) => Promise<void>): Promise<void> {
    const scratch = await mkdtemp(join(this.#versionsFolder, SCRATCH_PREFIX))
    try {
      await work(scratch)
    } finally {
      await rm(scratch, { recursive: true, force: true, maxRetries: 5 })
    }
  }
}
