/** Sends a file to object storage in parts. The caller brings the way to read bytes and to PUT them. */
import type { MultipartUpload, SentPart } from '../cloud/uploads'
import { type Milliseconds, SECOND } from '../time/durations'
import { withRetries } from './retry'

export const PUT_RETRY_DELAYS_MS: readonly Milliseconds[] = [2, 4, 8, 16].map((seconds) => seconds * SECOND)

export interface RangeReader<Bytes> {
  size: number
  /** The bytes from `start` up to, not including, `end`. */
  read(start: number, end: number): Promise<Bytes>
}

export interface PutOptions {
  signal?: AbortSignal
  onProgress?(sentBytes: number): void
}

interface TransferProgress {
  loaded: number
  total: number
  percentage: number
}

export interface PartsTransfer<Bytes> {
  file: RangeReader<Bytes>
  upload: MultipartUpload
  /** How many parts are in flight, and so in memory, at once. */
  concurrency: number
  /** One attempt. Returns the ETag; the error of a refusal has its `status`. */
  put(url: string, bytes: Bytes, options: PutOptions): Promise<string>
  /** Over the whole file: held parts count as sent. */
  onProgress?(progress: TransferProgress): void
  signal?: AbortSignal
  retryDelaysMs?: readonly Milliseconds[]
}

export function countParts(size: number, partSize: number): number {
  return Math.ceil(size / partSize)
}

export function partRange(partNumber: number, partSize: number, size: number): [start: number, end: number] {
  return [(partNumber - 1) * partSize, Math.min(partNumber * partSize, size)]
}

export function missingParts({ parts, uploadedParts = [] }: MultipartUpload): MultipartUpload['parts'] {
  const held = new Set(uploadedParts.filter(({ ETag }) => ETag).map(({ PartNumber }) => PartNumber))
  return parts.filter(({ partNumber }) => !held.has(partNumber))
}

/** Without its ETag a part cannot be named in the completion, so it counts as not sent. */
export function requireETag(eTag: string, partNumber: number): string {
  if (!eTag) throw new Error(`Part ${partNumber} upload failed: storage sent no ETag`)
  return eTag
}

/**
 * Sends what storage does not hold yet, and returns every part of the file in order. The first part that fails for
 * good stops the others. Settles only when no request is in flight.
 */
export async function sendParts<Bytes>(transfer: PartsTransfer<Bytes>): Promise<SentPart[]> {
  const { file, upload, concurrency, put, retryDelaysMs: delaysMs = PUT_RETRY_DELAYS_MS } = transfer
  const failure = new AbortController()
  const signal = AbortSignal.any([failure.signal, ...(transfer.signal ? [transfer.signal] : [])])
  const eTags = new Map(upload.uploadedParts?.map(({ PartNumber, ETag }) => [PartNumber, ETag]))
  const waiting = missingParts(upload)
  const rangeOf = (partNumber: number) => partRange(partNumber, upload.partSizeBytes, file.size)
  const lengthOf = (partNumber: number) => rangeOf(partNumber)[1] - rangeOf(partNumber)[0]
  let loaded = waiting.reduce((held, { partNumber }) => held - lengthOf(partNumber), file.size)

  async function sendPart({ partNumber, url }: MultipartUpload['parts'][number]): Promise<void> {
    let counted = 0
    // A retry starts the part anew, but progress never goes back.
    const onProgress = (sentBytes: number) => {
      if (sentBytes <= counted) return
      loaded += sentBytes - counted
      counted = sentBytes
      transfer.onProgress?.({ loaded, total: file.size, percentage: (loaded / file.size) * 100 })
    }
    const bytes = await file.read(...rangeOf(partNumber))
    const attempt = async () => requireETag(await put(url, bytes, { signal, onProgress }), partNumber)
    eTags.set(partNumber, await withRetries(attempt, { delaysMs, signal }))
    onProgress(lengthOf(partNumber))
  }

  async function sendWaitingParts(): Promise<void> {
    for (let part = waiting.shift(); part && !signal.aborted; part = waiting.shift()) await sendPart(part)
  }

  const senders = Array.from({ length: concurrency }, () => sendWaitingParts().catch((error) => failure.abort(error)))
  await Promise.all(senders)
  signal.throwIfAborted()
  return [...eTags].sort(([a], [b]) => a - b).map(([PartNumber, ETag]) => ({ PartNumber, ETag }))
}
