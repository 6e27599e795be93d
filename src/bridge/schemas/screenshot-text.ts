import { lenientArray, validEntries } from '@shared/schemas'
import * as z from 'zod'
import { id } from './common'

const MAX_MEDIA_IDS = 4
/** An hour with one every seven seconds. */
export const MAX_SHOTS_PER_RECORDING = 500
const MAX_LINK_LENGTH = 7999

const cloudId = id.refine((value) => !/[/\\]|\.\./.test(value))

const shot = z.object({
  id: cloudId,
  /** In seconds. */
  timestamp: z.number().nonnegative().catch(0),
  /** Signed, so that it needs no token. */
  url: z.string().max(MAX_LINK_LENGTH).nullable().catch(null),
})

/** Entries that are none are left out. */
export const registration = z.object({
  transcriptId: cloudId.refine((value) => !value.startsWith('local')),
  mediaIds: lenientArray(cloudId)
    .transform((ids) => ids.slice(0, MAX_MEDIA_IDS))
    .catch([]),
  shots: z.array(z.unknown()).transform((shots) => validEntries(shot, shots.slice(0, MAX_SHOTS_PER_RECORDING))),
})

export const transcriptId = id

export const query = z.string()

export const limit = z.int().positive().max(100).optional().catch(undefined)
