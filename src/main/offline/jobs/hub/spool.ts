import { randomUUID } from 'node:crypto'
import { appendFile, writeFile } from 'node:fs/promises'
import { MAX_SPOOL_PART_BYTES } from '@bridge/schemas/transcription-jobs'
import { AppError } from '@shared/errors'
import type { UserId } from '@shared/ids'
import { createJobFile, removeJobFile } from '../queue/job-files'

interface Spool {
  userId: UserId
  path: string
  /** Resolves to the file's size once every part so far is written. */
  written: Promise<number>
}

/** Downloads that a page writes to disk part by part, so that it never holds a whole file. */
export class CloudImportSpools {
  readonly #spools = new Map<string, Spool>()

  async begin(userId: UserId, extensionHint = ''): Promise<{ spoolId: string }> {
    const extension = /^\.\w{1,8}$/.test(extensionHint) ? extensionHint : undefined
    const path = await createJobFile(extension, (file) => writeFile(file, ''))
    const spoolId = randomUUID()
    this.#spools.set(spoolId, { userId, path, written: Promise.resolve(0) })
    return { spoolId }
  }

  async append(userId: UserId, spoolId: string, part: Uint8Array): Promise<{ size: number }> {
    const spool = this.#require(userId, spoolId)
    if (part.length > MAX_SPOOL_PART_BYTES) throw spoolError('CLOUD_SPOOL_PART_TOO_LARGE')
    spool.written = spool.written.then(async (size) => {
      await appendFile(spool.path, part)
      return size + part.length
    })
    return { size: await spool.written }
  }

  async abort(userId: UserId, spoolId: string): Promise<void> {
    if (this.#spools.get(spoolId)?.userId !== userId) return
    await this.finish(userId, spoolId).then(removeJobFile, () => {})
  }

  /** Returns the path of the whole file, which is the caller's from now on. Rejects if a part was not written. */
  async finish(userId: UserId, spoolId: string): Promise<string> {
    const { path, written } = this.#require(userId, spoolId)
    this.#spools.delete(spoolId)
    try {
      await written
      return path
    } catch (error) {
      await removeJobFile(path)
      throw error
    }
  }

  #require(userId: UserId, spoolId: string): Spool {
    const spool = this.#spools.get(spoolId)
    if (spool?.userId !== userId) throw spoolError('CLOUD_SPOOL_UNKNOWN')
    return spool
  }
}

function spoolError(code: string): AppError {
  return new AppError(code, code)
}
