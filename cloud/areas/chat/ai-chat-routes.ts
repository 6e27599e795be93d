import { type UserEnv, userRouter } from '@cloud/areas/account/user-router'
import type { LanguageModel } from '@cloud/areas/ai/language-model'
import { requireReadableMedia } from '@cloud/areas/media/media'
import { requireTranscript } from '@cloud/areas/transcripts/access'
import { streamEvents } from '@cloud/http/event-stream'
import { readBody, text } from '@cloud/http/input'
import { notFound, Refusal } from '@cloud/http/refusal'
import type {
  ChatSession,
  ChatSessionsPage,
  ChatStreamEvent,
  CreatedChatSession,
  RecordingChat,
} from '@shared/cloud/ai-chat'
import { meetingQuestionPrompt } from '@shared/live-ai/ask'
import { citeMoments, cutShort } from '@shared/live-ai/cited-moments'
import { askPrompt } from '@shared/summary/ask-prompt'
import { timedTranscriptText } from '@shared/summary/transcript-text'
import type { Context } from 'hono'
import * as z from 'zod'
import {
  appendChatMessage,
  deleteChatSession,
  findChatOfTranscript,
  findChatSession,
  insertChatSession,
  listChatMessages,
  listChatSessions,
  setChatProfile,
} from './chat-sessions'
import { listChatOfRecording } from './meeting-chat'

const modelProfile = z.enum(['fast', 'thorough'])
const newSession = { transcriptIds: z.array(text(200, 1)).min(1).max(50), modelProfile }
const question = { content: text(100_000, 1).regex(/\S/) }

/** The service has one model, so a profile changes nothing but what the application shows as chosen. */
export function aiChatRoutes(model: LanguageModel) {
  return userRouter()
    .get('/ai-chat/sessions', (c) =>
      c.json<ChatSessionsPage>({ sessions: listChatSessions(c.var.store, c.var.user.id) }),
    )

    .post('/ai-chat/sessions', async (c) => {
      const { transcriptIds, modelProfile } = await readBody(c, newSession)
      const titles = transcriptIds.map((id) => requireTranscript(c, id).fileName)
      const title = titles.join(', ')
      const chatSessionId = insertChatSession(c.var.store, c.var.user.id, { transcriptIds, title, modelProfile })
      const { sources } = requireChat(c, chatSessionId)
      return c.json<CreatedChatSession>({ chatSessionId, title, sources })
    })

    .get('/ai-chat/sessions/:id', (c) => {
      const session = requireChat(c, c.req.param('id'))
      return c.json({ ...session, messages: listChatMessages(c.var.store, session.id) })
    })

    .patch('/ai-chat/sessions/:id', async (c) => {
      const change = await readBody(c, { modelProfile })
      setChatProfile(c.var.store, requireChat(c, c.req.param('id')).id, change.modelProfile)
      return c.json({ success: true, ...change })
    })

    .delete('/ai-chat/sessions/:id', (c) => {
      if (!deleteChatSession(c.var.store, c.var.user.id, c.req.param('id'))) throw notFound('Chat')
      return c.json({ success: true })
    })

    .post('/ai-chat/sessions/:id/messages/stream', async (c) => {
      const { content } = await readBody(c, question)
      const session = requireChat(c, c.req.param('id'))
      const prompt = questionPromptOf(c, session, content)
      model.requireName()
      return streamEvents<ChatStreamEvent>(c, async (send, signal) => {
        const userMessage = appendChatMessage(c.var.store, session.id, { role: 'user', content })
        let written = ''
        const onChunk = (piece: string) => {
          written += piece
          if (piece) send({ type: 'content', content: piece })
        }
        const answer = await model.write({ ...prompt, onChunk }, signal).catch((error: unknown) => {
          // Whoever stopped the answer has read this much of it.
          if (signal.aborted && written.trim()) return cutShort(written)
          throw error
        })
        if (!answer.trim()) throw new Refusal(502, 'LANGUAGE_MODEL_FAILED', 'The language model gave no answer.')
        const [source, ...others] = session.sources
        const cited =
          source && others.length === 0
            ? citeMoments(answer, { id: source.sourceId, title: source.sourceTitle })
            : { content: answer }
        // It may have been deleted while the model wrote.
        requireChat(c, session.id)
        const assistantMessage = appendChatMessage(c.var.store, session.id, { role: 'assistant', ...cited })
        return { type: 'done', assistantMessage, userMessage: { id: userMessage.id } }
      })
    })

    .get('/transcribe/:mediaId/chat', (c) => {
      const { store, user } = c.var
      const { sessionId, transcriptId, userId: ownerId } = requireReadableMedia(store, user.id, c.req.param('mediaId'))
      const session = transcriptId ? findChatOfTranscript(store, user.id, transcriptId) : undefined
      const asked = session ? listChatMessages(store, session.id) : []
      return c.json<RecordingChat>({
        session: session ? { id: session.id, modelProfile: session.modelProfile } : null,
        // What its owner asked beside the live meeting came first, and is nobody else's business.
        messages: [...(ownerId === user.id ? listChatOfRecording(store, sessionId) : []), ...asked],
      })
    })
}

function requireChat(c: Context<UserEnv>, id: string): ChatSession {
  const session = findChatSession(c.var.store, c.var.user.id, id)
  if (!session) throw notFound('Chat')
  return session
}

function questionPromptOf(c: Context<UserEnv>, { id, sources }: ChatSession, asked: string) {
  const texts = sources.map(({ sourceId, sourceTitle }) => {
    const words = timedTranscriptText(requireTranscript(c, sourceId))
    return sources.length > 1 ? `# ${sourceTitle}\n${words}` : words
  })
  const transcriptText = texts.join('\n\n')
  if (!transcriptText.trim()) throw new Refusal(409, 'NO_TRANSCRIPT', 'This recording has no words to answer from.')
  const chatHistory = listChatMessages(c.var.store, id).map(({ role, content }) => ({ role, text: content }))
  const { system, transcript, question } = meetingQuestionPrompt({ question: asked, transcriptText, chatHistory })
  return { system, transcript, prompt: askPrompt(transcript, question) }
}
