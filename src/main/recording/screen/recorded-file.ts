import { type FileHandle, open } from 'node:fs/promises'
import { OWNER_ONLY_FILE } from '@main/files/whole-file'
import type { Seconds } from '@shared/time/durations'
import { Flusher } from '../wav/flusher'
import type { SeekableCopy } from './seekable-copy'

/** A file that a page's recorder fills chunk by chunk. It appears with the first one. */
export class RecordedFile {
  readonly #flusher = new Flusher(async () => this.#file?.datasync())
  #file: FileHandle | null = null
  #lastWrite = Promise.resolve()
  /** Of the chunks that were written whole. */
  #size = 0
  #copy: SeekableCopy | null = null

  /** `copy` begins the seekable copy that the file gets while it is recorded. */
  constructor(
    readonly path: string,
    private readonly onFailure: (error: unknown) => void,
    private readonly copy?: (path: string) => SeekableCopy,
  ) {}

  /** A chunk that cannot be written is left out. Players go on after a gap, so the next ones are tried all the same. */
  append(bytes: Uint8Array): void {
    this.#lastWrite = this.#lastWrite.then(() => this.#write(bytes)).catch(this.onFailure)
  }

  /** Resolves when all chunks are on the disk. Never rejects. */
  async close(): Promise<void> {
    await this.#lastWrite
    const copying = this.#copy?.close()
    await this.#flusher.flushNow()
    const file = this.#file
    this.#file = null
    // A full disk may have taken a part of the last chunk.
    await file
      ?.truncate(this.#size)
      .finally(() => file.close())
      .catch(this.onFailure)
    await copying
  }

  /** Puts the seekable copy in place of the closed file and returns its length. Null without one that fits. */
  async becomeSeekable(videoDelay: Seconds = 0): Promise<Seconds | null> {
    const copy = this.#copy
    this.#copy = null
    if (copy?.videoDelay === videoDelay) return copy.replaceFile()
    await copy?.drop()
    return null
  }

  /** The disk gets the room back that the seekable copy takes. */
  async dropCopy(): Promise<void> {
    await this.#copy?.drop()
  }

  async #write(bytes: Uint8Array): Promise<void> {
    if (!this.#file) {
      this.#file = await open(this.path, 'w', OWNER_ONLY_FILE)
      this.#copy = this.copy?.(this.path) ?? null
    }
    const file = this.#file
    await this.#writeAll(file, bytes).catch(async (error: unknown) => {
      if (!this.#copy) throw error
      // On a full disk the copy gives its room to the recording.
      await this.#copy.drop()
      this.#copy = null
      await this.#writeAll(file, bytes)
    })
    this.#copy?.write(bytes)
    this.#size += bytes.length
    this.#flusher.schedule()
  }

  async #writeAll(file: FileHandle, bytes: Uint8Array): Promise<void> {
    for (let done = 0; done < bytes.length; ) {
      done += (await file.write(bytes, done, bytes.length - done, this.#size + done)).bytesWritten
    }
  }
}
