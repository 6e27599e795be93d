import { defineWorker } from '@node/processes/worker-protocol'
import * as z from 'zod'

export const databaseCheckWorker = defineWorker({
  name: 'database-check',
  requests: z.object({ path: z.string() }),
  replies: z.object({ damage: z.string().nullable() }),
})
