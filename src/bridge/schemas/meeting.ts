import * as z from 'zod'

export const recordingReference = z.object({
  meetingSessionId: z.string().nullish(),
  transcriptId: z.string().nullish(),
})
