import { lenientPartial } from '@shared/schemas'
import * as z from 'zod'

export const kind = z.enum(['none', 'meeting', 'live', 'screen'])

export const state = z.object({
  kind,
  sessionId: z.string().optional(),
  meetingSessionId: z.string().optional(),
  startedAt: z.number().optional(),
  title: z.string().optional(),
  paused: z.boolean().optional(),
})

/** One wrong field must not hide from the quit question that a recording runs. */
export const stateChange = lenientPartial(state.extend({ endedSessionId: z.string() }))
