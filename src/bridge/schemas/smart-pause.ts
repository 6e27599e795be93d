import { lenientPartial } from '@shared/schemas'
import * as z from 'zod'

const minutes = z.number().positive()

export const settings = z.object({
  /** From a person's pause until the state asks whether they are still there. */
  pausedGraceMin: minutes,
  /** From the start of a pause until its cloud stream is ended. */
  pausedIdleTerminateMin: minutes,
  /** From the end of the stream until the recording is saved. */
  pausedTerminatedFinalizeMin: minutes,
  /** For the pages; no timer of the main process reads it. */
  idleAutopauseTerminateMin: minutes,
})

export const pause = z.object({
  trigger: z.enum(['user', 'idle']),
  sessionId: z.string().nullish(),
  streamingSessionId: z.string().nullish(),
  settings: lenientPartial(settings).optional().catch(undefined),
})
