import * as z from 'zod'
import { stagingId } from './common'

export const videoLegControl = z.object({
  clientStagingId: stagingId,
  action: z.enum(['cancel', 'retry', 'upload-original', 'cancel-prepare']),
})
