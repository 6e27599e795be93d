/*
 * Checks what a page asks of cloud sync, for one recording or in bulk. Items past `MAX_ITEMS` are
 * dropped without an error, whereas a wrong level refuses the request.
 */
import { SYNC_LEVELS } from '@shared/recordings/levels'
import { lenientArray } from '@shared/schemas'
import * as z from 'zod'
import { stagingId } from './common'

const MAX_ITEMS = 1000

export const cloudSyncLevel = z.enum(SYNC_LEVELS).exclude(['local'])

/**
 * Trimmed before the id check, so an id of mere spaces is refused as empty.
 */
export const recording = z.string().trim().pipe(stagingId)

const bulkItem = z.object({
  clientStagingId: recording,
  /** As the page shows it. */
  name: z.string().nullish().catch(null),
})

export const bulkSync = z.object({
  items: lenientArray(bulkItem).transform((items) => items.slice(0, MAX_ITEMS)),
  level: cloudSyncLevel,
})

export const bulkSyncAction = z.enum(['pause', 'resume', 'cancel', 'retry-failed', 'clear'])
