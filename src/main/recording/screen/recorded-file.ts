import { type FileHandle, open } from 'node:fs/promises'
import { OWNER_ONLY_FILE } from '@main/files/whole-file'
import { Flusher } from '../wav/flusher'

/** A file that a page's recorder fills chunk by chunk. It appears with the first one. */
export class RecordedFile {
  readonly #flusher = new Flusher(async () => this.#file?.datasync())
  #file: FileHandle | null = null
  #lastWrite = Promise.resolve()
  /** Of the chunks that were written whole. */
  #size = 0

  constructor(
    readonly path: string,
    private readonly onFailure: (error: unknown) => void,
  ) {}

  /** A chunk that cannot be written is left out. Players go on after a gap, so the next ones are tried all the same. */
  append(bytes: Uint8Array): void {
    this.#lastWrite = this.#lastWrite.then(() => this.#write(bytes)).catch(this.onFailure)
  }

  /** Resolves when all chunks are on the disk. Never rejects. */
  async close(): Promise<void> {
    await this.#lastWrite
    await this.#flusher.flushNow()
    const file = this.#file
    this.#file = null
    // A full disk may have taken a part of the last chunk.
    await file
      ?.truncate(this.#size)
      .finally(() => file.close())
      .catch(this.onFailure)
  }

  async #write(bytes: Uint8Array): Promise<void> {
    this.#file ??= await open(this.path, 'w', OWNER_ONLY_FILE)
    for (let done = 0; done < bytes.length; ) {
      done += (await this.#file.write(bytes, done, bytes.length - done, this.#size + done)).bytesWritten
    }
    this.#size += bytes.length
    this.#flusher.schedule()
  }
}
