import * as z from 'zod'
import { count, id } from './common'

export const newSession = z.object({
  /** Must be the signed-in user. */
  userId: id,
  title: z.string().nullish(),
  /** Absent for a chat across recordings. */
  sourceTranscriptId: id.nullish(),
  modelUsed: id,
})

export const newMessage = z.object({
  sessionId: id,
  role: z.enum(['user', 'assistant']),
  /** For a copy, so that it is deleted with what it was made of. */
  id: id.optional(),
  content: z.string().min(1, 'appendMessage: content is required'),
  tokensIn: count.nullish(),
  tokensOut: count.nullish(),
  /** Creates the session under `sessionId` when there is none, for a page that makes its own ids. */
  ensureSession: newSession.optional(),
})
