/** Sends a file to the target that the service named for it. */
import type { MultipartUpload, SentPart, UploadTarget } from '@shared/cloud/uploads'
import { missingParts, type PartsTransfer, type RangeReader, sendParts } from '@shared/upload/parts'
import { getMultipartConcurrency } from './concurrency'
import { putOnce } from './put'

/** A file that is read in ranges, so that a large one never sits in one buffer. */
export type LegFile = RangeReader<BlobPart>

interface TransferOptions {
  /** Percent of the whole file. */
  progress?(percent: number): void
  signal?: AbortSignal
}

/** Returns the parts for the completion, or null after a single PUT. */
export async function sendFileInParts(
  file: LegFile,
  contentType: string,
  { uploadUrl, multipartUpload }: UploadTarget,
  put: (url: string, body: Blob) => Promise<unknown>,
  options: TransferOptions = {},
): Promise<SentPart[] | null> {
  if (multipartUpload) return sendMissingParts(file, multipartUpload, options)
  if (!uploadUrl) throw new Error('startUpload returned neither uploadUrl nor multipartUpload')
  await put(uploadUrl, new Blob([await file.read(0, file.size)], { type: contentType }))
  return null
}

function sendMissingParts(file: LegFile, upload: MultipartUpload, { progress, signal }: TransferOptions) {
  return performMultipartUpload({ file, upload, signal, onProgress: ({ percentage }) => progress?.(percentage) })
}

export function performMultipartUpload(transfer: Omit<PartsTransfer<BlobPart>, 'put' | 'concurrency'>) {
  return sendParts({
    ...transfer,
    concurrency: getMultipartConcurrency(transfer.file.size, missingParts(transfer.upload).length),
    put: (url, bytes, options) => putOnce(url, new Blob([bytes]), 'Part upload', options),
  })
}
