import { SYNC_LEVELS } from '@shared/recordings/levels'
import * as z from 'zod'
import { id, stagingId } from './common'

const scope = z.enum([...SYNC_LEVELS, 'synced', 'private'])

export const flip = z.object({
  resourceType: z.enum(['transcript', 'chat_session']),
  resourceId: id,
  fromScope: scope,
  toScope: scope,
  localStagingId: stagingId.optional(),
})

export const flips = z.object({ flips: z.array(flip) })
