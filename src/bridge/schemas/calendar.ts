import { lenientArray } from '@shared/schemas'
import * as z from 'zod'
import { id } from './common'

/** Calendar providers send null for a text that is missing. */
const optionalText = z.string().optional().catch(undefined)

export const event = z.object({
  id,
  provider: z.string(),
  externalId: z.string(),
  title: z.string(),
  description: optionalText,
  startTime: z.number(),
  endTime: z.number(),
  attendees: lenientArray(z.string()).catch([]),
  meetingUrl: optionalText,
  organizer: optionalText,
  /** Of a meeting that repeats. */
  seriesId: z.string().nullish().catch(null),
})
