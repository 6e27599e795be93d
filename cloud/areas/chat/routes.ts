import { userRouter } from '@cloud/areas/account/user-router'
import type { LanguageModel } from '@cloud/areas/ai/language-model'
import { requireStreamingSession } from '@cloud/areas/live/streaming-sessions'
import { streamText } from '@cloud/http/event-stream'
import { readBody, text } from '@cloud/http/input'
import { Refusal } from '@cloud/http/refusal'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { meetingQuestionPrompt } from '@shared/live-ai/ask'
import { askPrompt } from '@shared/summary/ask-prompt'
import * as z from 'zod'
import { deleteChatMessage, insertChatMessage } from './meeting-chat'

const role = z.enum(['user', 'assistant'])
const words = text(1_000_000, 1).regex(/\S/)
const charCount = z.int().nonnegative().optional()

const meetingQuestion = {
  question: words,
  transcriptText: text(4_000_000),
  chatHistory: z.array(z.object({ role, text: z.string() })).optional(),
  language: text(35).optional(),
  purpose: z.string().optional(),
  model: text(200).optional(),
}

const chatMessage = {
  id: z.uuid().optional(),
  role,
  content: words,
  model: text(200).optional(),
  inputChars: charCount,
  outputChars: charCount,
}

export function chatRoutes(model: LanguageModel) {
  return userRouter()
    .post('/meetings/ask-stream', async (c) => {
      const { model: picked, ...request } = await readBody(c, meetingQuestion)
      const { system, transcript, question } = meetingQuestionPrompt(request)
      const chosen = model.of(c.var.user.id, picked)
      const name = chosen.requireName()
      return streamText(c, async (onChunk, signal) => {
        const answer = await chosen.write(
          { system, transcript, prompt: askPrompt(transcript, question), onChunk },
          signal,
        )
        if (!answer.trim()) throw new Refusal(502, 'LANGUAGE_MODEL_FAILED', FAILURE_SENTENCES.cloudModelSilent)
        return { model: name }
      })
    })
    .post('/meetings/:id/chat', async (c) => {
      const message = await readBody(c, chatMessage)
      const { id } = requireStreamingSession(c.var.store, c.var.user.id, c.req.param('id'))
      return c.json(insertChatMessage(c.var.store, id, message))
    })
    .delete('/meetings/chat/:messageId', (c) => {
      deleteChatMessage(c.var.store, c.var.user.id, c.req.param('messageId'))
      return c.json({ success: true })
    })
}
