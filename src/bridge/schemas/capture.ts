/*
 * Checks capture messages leniently: an unknown media kind becomes `microphone`, but an event
 * without its `eventType` is refused.
 */
import * as z from 'zod'

export const mediaKind = z.enum(['microphone', 'screen']).catch('microphone')

export const audioHealthEvent = z.object({
  sessionId: z.string().nullable().catch(null),
  eventType: z.string(),
  severity: z.enum(['info', 'warning', 'error']).catch('warning'),
  payload: z.record(z.string(), z.unknown()).catch({}),
})
