/*
 * Checks the facts a client states about a file and its finished parts, refusing sizes outside the
 * range.
 */
import { text } from '@cloud/http/input'
import * as z from 'zod'
import { MAX_FILE_BYTES } from './target'

/** What the uploader says of a file. */
export const uploadedFile = {
  filename: text(1000, 1),
  contentType: text(200, 1),
  sizeBytes: z.int('must be from 1 byte to 40 GB').min(1).max(MAX_FILE_BYTES),
}

export const sentParts = z.array(z.object({ PartNumber: z.int(), ETag: text(200) }))
