import { createHash } from 'node:crypto'
import { constants } from 'node:fs'
import { type FileHandle, open } from 'node:fs/promises'
import { errorCode, errorMessage, isDiskFull } from '@shared/errors'
import { DownloadError } from './error'

/** Hashing this much takes a few milliseconds, so the event loop keeps turning. */
const READ_BYTES = 1024 * 1024

/** The file that a download is written to, with the running digest of all that it holds. */
export class PartialFile {
  #hash = createHash('sha256')
  #length = 0

  private constructor(private readonly handle: FileHandle) {}

  static async open(path: string): Promise<PartialFile> {
    // Not in append mode, in which Windows refuses to truncate.
    const handle = await open(path, constants.O_RDWR | constants.O_CREAT).catch((cause: unknown) => {
      throw openFailure(path, cause)
    })
    return new PartialFile(handle)
  }

  get length(): number {
    return this.#length
  }

  /** Takes over the bytes that an earlier download left. */
  async readExisting(signal?: AbortSignal): Promise<void> {
    const buffer = Buffer.allocUnsafe(READ_BYTES)
    while (!signal?.aborted) {
      const { bytesRead } = await this.handle.read(buffer, 0, READ_BYTES, this.#length).catch(throwWriteFailure)
      if (bytesRead === 0) return
      this.#count(buffer.subarray(0, bytesRead))
    }
  }

  async append(chunk: Buffer): Promise<void> {
    for (let rest = chunk; rest.length > 0; ) {
      const { bytesWritten } = await this.handle.write(rest, 0, rest.length, this.#length).catch(throwWriteFailure)
      this.#count(rest.subarray(0, bytesWritten))
      rest = rest.subarray(bytesWritten)
    }
  }

  async clear(): Promise<void> {
    if ((await this.handle.stat()).size > 0) await this.handle.truncate(0).catch(throwWriteFailure)
    this.#hash = createHash('sha256')
    this.#length = 0
  }

  /** Returns the digest once the bytes are on the disk. */
  async finish(): Promise<string> {
    await this.handle.datasync().catch(throwWriteFailure)
    return this.#hash.digest('hex')
  }

  close(): Promise<void> {
    return this.handle.close()
  }

  #count(bytes: Buffer): void {
    this.#hash.update(bytes)
    this.#length += bytes.length
  }
}

function openFailure(path: string, cause: unknown): DownloadError {
  const code = errorCode(cause) ?? ''
  if (['EPERM', 'EACCES', 'EBUSY'].includes(code)) {
    return new DownloadError('file_locked', `cannot open ${path} (${code}).`, { cause })
  }
  if (isDiskFull(cause)) return diskFull(cause)
  return new DownloadError('write_failed', `failed to open ${path}: ${errorMessage(cause)}`, { cause })
}

function throwWriteFailure(cause: unknown): never {
  if (isDiskFull(cause)) throw diskFull(cause)
  throw new DownloadError('write_failed', `write failed: ${errorMessage(cause)}`, { cause })
}

function diskFull(cause: unknown): DownloadError {
  return new DownloadError('disk_space', 'write failed: the disk is full. Free some space, then try again.', { cause })
}
