import type { SentPart, UploadTarget } from '../cloud/uploads'
import { missingParts, type PartsTransfer, PUT_RETRY_DELAYS_MS, type PutOptions, sendParts } from './parts'
import { withRetries } from './retry'

export interface FileTransfer<Bytes> extends Pick<PartsTransfer<Bytes>, 'file' | 'signal' | 'retryDelaysMs'> {
  /** The address for a whole file is signed with it. */
  contentType: string
  /** One attempt. Returns the ETag; the error of a refusal has its `status`. Parts have no content type. */
  put(url: string, bytes: Bytes, options: PutOptions & { contentType?: string }): Promise<string>
  /** How many parts are in flight, and so in memory, at once. */
  concurrencyFor(sizeBytes: number, partCount: number): number
  /** Percent of the whole file. */
  onProgress?(percent: number): void
}

/** Sends a file to the target that the service named for it. Returns its parts, or null after a single PUT. */
export async function sendFile<Bytes>(
  transfer: FileTransfer<Bytes>,
  { uploadUrl, multipartUpload }: UploadTarget,
): Promise<SentPart[] | null> {
  const { file, contentType, put, concurrencyFor, onProgress, signal, retryDelaysMs = PUT_RETRY_DELAYS_MS } = transfer
  if (multipartUpload) {
    return sendParts({
      file,
      upload: multipartUpload,
      concurrency: concurrencyFor(file.size, missingParts(multipartUpload).length),
      put,
      signal,
      retryDelaysMs,
      onProgress: ({ percentage }) => onProgress?.(percentage),
    })
  }
  if (!uploadUrl) throw new Error('startUpload returned neither uploadUrl nor multipartUpload')
  const bytes = await file.read(0, file.size)
  const options = { contentType, signal, onProgress: (sent: number) => onProgress?.((sent / file.size) * 100) }
  await withRetries(() => put(uploadUrl, bytes, options), { delaysMs: retryDelaysMs, signal })
  return null
}
