import { isRecord } from '@shared/json'
import { lenientArray } from '@shared/schemas'
import * as z from 'zod'

/** An object of the cloud service, kept as it came. Whoever reads it back checks its shape. */
export const cachedObject: z.ZodType<object> = z.custom<object>(isRecord, 'Invalid input: expected object')

export const cachedList = lenientArray(cachedObject)

export const limit = z.number().optional().catch(undefined)

export const sessionsStats = z.object({
  totalSessions: z.number(),
  totalDurationSeconds: z.number(),
  weekSessions: z.number(),
})
