import {
  closeSync,
  constants,
  existsSync,
  fdatasync,
  fstatSync,
  mkdirSync,
  openSync,
  readSync,
  rmSync,
  writeSync,
} from 'node:fs'
import { open } from 'node:fs/promises'
import { promisify } from 'node:util'
import { isSafeId } from '@main/files/own-folders'
import { OWNER_ONLY_FILE, OWNER_ONLY_FOLDER } from '@main/files/whole-file'
import { renameSyncWithRetry } from '@node/rename-with-retry'
import { WAV_HEADER_BYTES } from '@shared/audio/wav'
import { AppError } from '@shared/errors'
import { wavPathOf } from './files'
import { Flusher } from './flusher'
import { BYTES_PER_SAMPLE, backupHeader, isBackupHeader, sampleRateOf } from './header'

/** The sizes in the header have 32 bits. */
const MAX_FILE_BYTES = 2 ** 32

/**
 * Appends one recording to `active-<session>.wav`. A chunk is with the system when `appendChunk` returns, so it survives
 * a kill, and on the disk within a second, so it survives a power loss.
 */
export class WavWriter {
  readonly #fd: number
  readonly #flusher = new Flusher(() => this.#flush())
  #path: string
  #position: number
  #isNameFlushed = false

  /** Continues a file that exists; never empties one. */
  constructor(
    private readonly folder: string,
    readonly sessionId: string,
    private readonly sampleRate: number,
  ) {
    if (!isSafeId(sessionId)) throw new AppError('BAD_INPUT', 'This session id cannot be part of a file name')
    this.#path = wavPathOf(folder, sessionId, 'active')
    mkdirSync(folder, { recursive: true, mode: OWNER_ONLY_FOLDER })
    this.#fd = openSync(this.#path, constants.O_RDWR | constants.O_CREAT, OWNER_ONLY_FILE)
    this.#position = this.#prepare()
  }

  getFilePath(): string {
    return this.#path
  }

  getSizeBytes(): number {
    return fstatSync(this.#fd).size
  }

  /** Throws when the write fails. The chunk's place then stays silent, so that later sound keeps its time. */
  appendChunk(pcm: Uint8Array): void {
    const position = this.#position
    this.#position += pcm.length
    if (this.#position > MAX_FILE_BYTES) throw new AppError('EFBIG', 'A WAV file holds at most 4 GiB')
    this.#flusher.schedule()
    this.#write(pcm, position)
  }

  /** Names the file `completed-…` before it returns, unless that would replace one. Resolves when it is on the disk. */
  finalize(): Promise<void> {
    return this.#end(() => {
      const completed = wavPathOf(this.folder, this.sessionId, 'completed')
      if (existsSync(completed)) return
      renameSyncWithRetry(this.#path, completed)
      this.#path = completed
      this.#isNameFlushed = false
    })
  }

  /** Leaves the file under its name, as an interrupted recording. */
  close(): Promise<void> {
    return this.#end()
  }

  async #end(rename?: () => void): Promise<void> {
    try {
      this.#write(backupHeader(this.sampleRate, this.getSizeBytes() - WAV_HEADER_BYTES), 0)
      rename?.()
    } finally {
      await this.#flusher.flushNow()
      closeSync(this.#fd)
    }
  }

  /** Returns where the next sample belongs. */
  #prepare(): number {
    const size = this.getSizeBytes()
    const hasSound = size > WAV_HEADER_BYTES
    try {
      if (hasSound) this.#assertSameFormat()
      this.#write(backupHeader(this.sampleRate, 0), 0)
      return hasSound ? size - (size % BYTES_PER_SAMPLE) : WAV_HEADER_BYTES
    } catch (error) {
      closeSync(this.#fd)
      if (!hasSound) rmSync(this.#path, { force: true })
      throw error
    }
  }

  #assertSameFormat(): void {
    const head = Buffer.alloc(WAV_HEADER_BYTES)
    readSync(this.#fd, head, 0, head.length, 0)
    if (isBackupHeader(head) && sampleRateOf(head) === this.sampleRate) return
    throw new AppError('BAD_INPUT', `The session ${this.sessionId} already has a backup in another format`)
  }

  /** A disk that fills up takes a part of the bytes first, and only then reports the error. */
  #write(bytes: Uint8Array, position: number): void {
    for (let done = 0; done < bytes.length; ) {
      done += writeSync(this.#fd, bytes, done, bytes.length - done, position + done)
    }
  }

  async #flush(): Promise<void> {
    await promisify(fdatasync)(this.#fd)
    if (this.#isNameFlushed) return
    this.#isNameFlushed = true
    await flushFolder(this.folder)
  }
}

/** A new name is a change of the folder. Windows cannot flush one, and does not need to. */
async function flushFolder(folder: string): Promise<void> {
  if (process.platform === 'win32') return
  const handle = await open(folder, 'r')
  await handle.sync().finally(() => handle.close())
}
