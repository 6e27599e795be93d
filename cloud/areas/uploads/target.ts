/** How a file gets into storage: in one PUT, or in parts. */

import type { MediaFile } from '@cloud/areas/media/media'
import { ADDRESS_LIFETIME, objectWriteUrl, partWriteUrl, type Signer } from '@cloud/areas/storage/addresses'
import type { ObjectStorage, StoredPart } from '@cloud/areas/storage/object-storage'
import { text } from '@cloud/http/input'
import { Refusal } from '@cloud/http/refusal'
import { BYTES_MISSING, type SentPart, type UploadTarget } from '@shared/cloud/uploads'
import { countParts, partRange } from '@shared/upload/parts'
import * as z from 'zod'

/** Also the largest file that goes in one PUT. */
export const PART_SIZE_BYTES = 8 * 1024 * 1024
export const MAX_FILE_BYTES = 5000 * PART_SIZE_BYTES

/** What the uploader says of a file. */
export const uploadedFile = {
  filename: text(1000, 1),
  contentType: text(200, 1),
  sizeBytes: z.int('must be from 1 byte to 40 GB').min(1).max(MAX_FILE_BYTES),
}

export const sentParts = z.array(z.object({ PartNumber: z.int(), ETag: text(200) }))

export async function targetOf(c: Signer, storage: ObjectStorage, file: MediaFile): Promise<UploadTarget> {
  const { key, contentType, sizeBytes, uploadId } = file
  if (!uploadId) return { uploadUrl: objectWriteUrl(c, key, contentType, sizeBytes) }
  // A start that is repeated after the file was assembled sends its parts once more.
  await storage.startUpload(uploadId)
  const parts = Array.from({ length: countParts(sizeBytes, PART_SIZE_BYTES) }, (_, index) => ({
    partNumber: index + 1,
    url: partWriteUrl(c, uploadId, index + 1),
    expiresIn: ADDRESS_LIFETIME,
  }))
  const held = await listWholeParts(storage, uploadId, sizeBytes)
  const uploadedParts = held.map((part) => ({ PartNumber: part.partNumber, ETag: part.ETag, Size: part.sizeBytes }))
  return { multipartUpload: { uploadId, partSizeBytes: PART_SIZE_BYTES, parts, uploadedParts } }
}

/** Refuses unless storage has the whole file, with the parts that were `sent` when these are named. */
export async function assembleFile(storage: ObjectStorage, file: MediaFile, sent: SentPart[] = []): Promise<void> {
  const { key, sizeBytes, uploadId } = file
  const held = uploadId ? await listWholeParts(storage, uploadId, sizeBytes) : []
  const isWhole =
    held.length === countParts(sizeBytes, PART_SIZE_BYTES) &&
    sent.every(({ PartNumber, ETag }) => held[PartNumber - 1]?.ETag === ETag)
  if (uploadId && isWhole) await storage.assemble(uploadId, key, held)
  if ((await storage.sizeOf(key)) === null)
    throw new Refusal(409, BYTES_MISSING, 'Storage does not hold the whole file')
}

async function listWholeParts(storage: ObjectStorage, uploadId: string, fileBytes: number): Promise<StoredPart[]> {
  return (await storage.listParts(uploadId)).filter(({ partNumber, sizeBytes }) => {
    const [start, end] = partRange(partNumber, PART_SIZE_BYTES, fileBytes)
    return sizeBytes === end - start
  })
}
