import { lenientPartial } from '@shared/schemas'
import * as z from 'zod'

export const detectionMethod = z.enum(['calendar', 'app', 'audio', 'manual'])

export const processingScope = z.enum(['local', 'cloud'])

/** A wrong detail must not keep a meeting from being recorded. */
export const startOptions = lenientPartial(
  z.object({
    title: z.string(),
    detectionMethod,
    calendarEventId: z.string(),
    attendees: z.array(z.string()),
    meetingUrl: z.string(),
    meetingPlatform: z.string(),
    processingScope,
    /** Of the `UnstartedMeeting` whose notes this one goes on with. */
    unstartedId: z.string(),
  }),
)

export const recordingReference = z.object({
  meetingSessionId: z.string().nullish(),
  transcriptId: z.string().nullish(),
})
