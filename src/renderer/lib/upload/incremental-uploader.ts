import type { R2PartRecord } from '@bridge/namespaces/save-queue'
import { desktop, isUnserved } from '@renderer/lib/desktop'
import { SECOND } from '@shared/time/durations'
import { requireETag } from '@shared/upload/parts'
import { withRetries } from '@shared/upload/retry'
import { completeR2Multipart, DEFAULT_PART_SIZE, startR2Multipart, uploadR2Part } from './live-multipart'

const INCREMENTAL_START_THRESHOLD_BYTES = 25 * 1024 * 1024
const INCREMENTAL_PART_SIZE_BYTES = DEFAULT_PART_SIZE
/** Together long enough to outlast a line that is cut for a minute and a half. */
export const PART_RETRY_BACKOFF_MS = [SECOND, 4 * SECOND, 15 * SECOND, 30 * SECOND, 45 * SECOND]
export const MAX_PART_RETRIES = PART_RETRY_BACKOFF_MS.length + 1

const TAG = '[IncrementalUploader]'

type IncrementalUploaderState = 'idle' | 'incremental' | 'finishing' | 'completed' | 'failed'

interface Upload {
  uploadId: string
  storagePath: string
  partSize: number
}

/**
 * Sends the sound of a long meeting while it is recorded, and has the main process record every part, so that Stop has
 * little left to send and a crash loses little. A short meeting never starts an upload here.
 */
export class IncrementalUploader {
  #state: IncrementalUploaderState = 'idle'
  #chunks: Blob[] = []
  #bufferedBytes = 0
  #upload: Upload | null = null
  #parts: R2PartRecord[] = []
  #lastServerTotalParts = 0
  #lastOperation: Promise<unknown> = Promise.resolve()
  readonly #aborted = new AbortController()

  constructor(
    readonly sessionId: string,
    readonly filename: string,
  ) {}

  getState(): IncrementalUploaderState {
    return this.#state
  }

  getBufferedBytes(): number {
    return this.#bufferedBytes
  }

  /** Need not be awaited: pushes run in their order. */
  async pushChunk(chunk: Blob): Promise<void> {
    this.#assertTakesChunks()
    if (chunk.size === 0) return
    await this.#inTurn(async () => {
      // A part may have failed while this push waited. Going on would leave a hole in the sound.
      this.#assertTakesChunks()
      this.#chunks.push(chunk)
      this.#bufferedBytes += chunk.size
      if (!this.#upload && this.#bufferedBytes < INCREMENTAL_START_THRESHOLD_BYTES) return
      const upload = this.#upload ?? (await this.#start())
      while (this.#bufferedBytes >= upload.partSize) await this.#sendPart(upload, upload.partSize)
    })
  }

  /** Sends the rest and returns the storage path. May be called again after a failed completion. */
  finish(): Promise<string> {
    return this.#inTurn(async () => {
      const upload = this.#upload
      if (this.#state === 'failed') throw new Error('IncrementalUploader.finish called in failed state')
      if (!upload) {
        throw new Error(
          'IncrementalUploader.finish called before 25 MB threshold -- caller should use multipartUploadToR2 burst path instead',
        )
      }
      if (this.#state !== 'completed') await this.#complete(upload)
      return upload.storagePath
    })
  }

  resumeFromPersistedState(state: Omit<Upload, 'partSize'> & { parts: R2PartRecord[]; partSize?: number }): void {
    if (this.#state !== 'idle') {
      throw new Error(`IncrementalUploader.resumeFromPersistedState called in state '${this.#state}'`)
    }
    const { uploadId, storagePath, parts, partSize = INCREMENTAL_PART_SIZE_BYTES } = state
    this.#upload = { uploadId, storagePath, partSize }
    this.#parts = parts.toSorted((a, b) => a.partNumber - b.partNumber)
    this.#lastServerTotalParts = parts.length
    this.#state = 'incremental'
    const progress = `${parts.length} persisted parts; nextPartNumber=${this.#nextPartNumber()}`
    console.info(`${TAG} Resumed session=${this.sessionId} from ${progress}`)
  }

  abort(reason = 'no reason given'): void {
    this.#aborted.abort(new Error(`IncrementalUploader aborted: ${reason}`))
    this.#fail()
  }

  async #start(): Promise<Upload> {
    const why = `25 MB threshold crossed (buffered=${this.#bufferedBytes})`
    console.info(`${TAG} ${why} -- starting multipart for session=${this.sessionId}`)
    const upload = await startR2Multipart(this.sessionId, this.filename)
    this.#aborted.signal.throwIfAborted()
    this.#upload = upload
    this.#state = 'incremental'
    return upload
  }

  async #complete(upload: Upload): Promise<void> {
    this.#state = 'finishing'
    if (this.#bufferedBytes > 0) await this.#sendPart(upload, this.#bufferedBytes)
    if (this.#parts.length === 0) throw new Error('IncrementalUploader.finish: no parts uploaded')
    // The larger count lets the service notice a part that an earlier run stored and this one does not know.
    const expectedParts = Math.max(this.#parts.length, this.#lastServerTotalParts)
    const { storagePath } = await completeR2Multipart(this.sessionId, upload.uploadId, this.#parts, expectedParts)
    this.#aborted.signal.throwIfAborted()
    upload.storagePath = storagePath
    this.#state = 'completed'
  }

  async #sendPart(upload: Upload, sizeBytes: number): Promise<void> {
    const { signal } = this.#aborted
    const partNumber = this.#nextPartNumber()
    const bytes = this.#cut(sizeBytes)
    let attempts = 0
    const attempt = async () => {
      try {
        const { ETag } = await uploadR2Part(this.sessionId, upload.uploadId, partNumber, bytes)
        // A part that was recorded after a discard would bring the meeting's row back.
        signal.throwIfAborted()
        return await this.#persistPart(upload, { partNumber, ETag: requireETag(ETag, partNumber), sizeBytes })
      } catch (error) {
        console.warn(`${TAG} Part ${partNumber} attempt ${++attempts}/${MAX_PART_RETRIES} failed:`, error)
        throw error
      }
    }
    try {
      this.#parts.push(await withRetries(attempt, { delaysMs: PART_RETRY_BACKOFF_MS, signal, isFinal: () => false }))
    } catch (error) {
      this.#fail()
      throw error
    }
  }

  async #persistPart({ uploadId, storagePath }: Upload, part: R2PartRecord): Promise<R2PartRecord> {
    const reply = await desktop.saveQueue
      .recordIncrementalPart({ sessionId: this.sessionId, uploadId, storagePath, part })
      .catch((error: unknown) => {
        throw isUnserved(error) ? new Error('IncrementalUploader: no saveQueue IPC bridge available') : error
      })
    if (!reply.success) throw new Error(`IncrementalUploader: recordIncrementalPart IPC failed: ${reply.error}`)
    this.#lastServerTotalParts = Math.max(this.#lastServerTotalParts, reply.totalParts)
    return part
  }

  /** Takes bytes off the front of the buffer. Blobs share their data, so nothing is copied. */
  #cut(sizeBytes: number): Blob {
    const type = this.#chunks[0]?.type || 'audio/webm'
    const buffered = new Blob(this.#chunks)
    this.#chunks = [buffered.slice(sizeBytes, undefined, type)]
    this.#bufferedBytes -= sizeBytes
    return buffered.slice(0, sizeBytes, type)
  }

  #nextPartNumber(): number {
    return (this.#parts.at(-1)?.partNumber ?? 0) + 1
  }

  #fail(): void {
    this.#state = 'failed'
    this.#chunks = []
    this.#bufferedBytes = 0
  }

  #assertTakesChunks(): void {
    if (this.#state === 'completed' || this.#state === 'failed') {
      throw new Error(`IncrementalUploader.pushChunk called in terminal state '${this.#state}'`)
    }
  }

  #inTurn<Result>(operation: () => Promise<Result>): Promise<Result> {
    const result = this.#lastOperation.then(operation)
    this.#lastOperation = result.catch(() => {})
    return result
  }
}
