import * as z from 'zod'

export const finalizingState = z.object({ active: z.boolean(), percent: z.number().catch(0) })
