/*
 * Serves a user's chats about recordings: creating and listing them, their notes and profile, and
 * the streamed answers. A question goes through promptOf, which picks what the model reads and
 * returns a matching cite function. The model's text is streamed piece by piece, then cite turns
 * the whole of it into content with citations, and that is what gets stored. Chats are looked up
 * together with the user's id, so somebody else's chat looks the same as one that doesn't exist.
 */
import { type UserEnv, userRouter } from '@cloud/areas/account/user-router'
import type { LanguageModel } from '@cloud/areas/ai/language-model'
import { hasCollection } from '@cloud/areas/collections/collections'
import { requireReadableMedia } from '@cloud/areas/media/media'
import { isPrivate, requireTranscript } from '@cloud/areas/transcripts/access'
import { getTranscriptNames } from '@cloud/areas/transcripts/transcripts'
import { streamEvents } from '@cloud/http/event-stream'
import { readBody, text } from '@cloud/http/input'
import { invalid, notFound, Refusal } from '@cloud/http/refusal'
import { citePassages, passagesPrompt } from '@shared/ask/prompt'
import type {
  ChatNotesReply,
  ChatSession,
  ChatSessionDetail,
  ChatSessionsPage,
  ChatStreamEvent,
  Citation,
  CreatedChatSession,
  RecordingChat,
} from '@shared/cloud/ai-chat'
import { isAnswered } from '@shared/cloud/meeting-chat'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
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
  getChatNotes,
  insertChatSession,
  listChatMessages,
  listChatSessions,
  setChatNotes,
  setChatProfile,
} from './chat-sessions'
import { listChatOfRecording } from './meeting-chat'
import { findPassages } from './passages'

const modelProfile = z.enum(['fast', 'thorough'])
/**
 * What a chat is about may be given in three ways, so each is optional here and the handler asks
 * for at least one. An empty transcriptIds fails the schema, while a missing one becomes an empty
 * list and is fine beside a projectId or a scopeType.
 */
const newSession = {
  modelProfile,
  transcriptIds: z.array(text(200, 1)).min(1).max(10_000).optional(),
  projectId: text(200, 1).optional(),
  scopeType: z.literal('cross_meeting').optional(),
  title: text(200).optional(),
}
const notes = { contentMarkdown: text(1_000_000) }
/**
 * The pattern wants one character that isn't white space, so a question of blanks is refused.
 */
const question = { content: text(100_000, 1).regex(/\S/) }

/** A chat's profile decides how much of a recording is read for an answer, not which model writes it. */
export function aiChatRoutes(model: LanguageModel) {
  return userRouter()
    .get('/ai-chat/sessions', (c) =>
      c.json<ChatSessionsPage>({ sessions: listChatSessions(c.var.store, c.var.user.id) }),
    )

    .post('/ai-chat/sessions', async (c) => {
      const { transcriptIds = [], projectId, scopeType, title: given, modelProfile } = await readBody(c, newSession)
      if (transcriptIds.length === 0 && !projectId && !scopeType) throw invalid('transcriptIds must name a recording')
      if (projectId && !hasCollection(c.var.store, c.var.user.id, projectId)) throw notFound('Collection')
      const names = getTranscriptNames(c.var.store, c.var.user.id, transcriptIds)
      // One id without a name refuses the whole request, so a chat is not created with part of its
      // recordings.
      if (!transcriptIds.every((id) => names.has(id))) throw notFound('Transcript')
      // Only a single recording lends its name to the chat. With several and no given title, the
      // title stays undefined.
      const [name] = names.size === 1 ? names.values() : []
      const chat = { transcriptIds, projectId, modelProfile, title: given || name }
      const chatSessionId = insertChatSession(c.var.store, c.var.user.id, chat)
      // Read back from the store, so the reply has the title and sources as they were kept.
      const { title, sources } = requireChat(c, chatSessionId)
      return c.json<CreatedChatSession>({ chatSessionId, title, sources })
    })

    .get('/ai-chat/sessions/:id', (c) => {
      const session = requireChat(c, c.req.param('id'))
      return c.json<ChatSessionDetail>({ ...session, messages: listChatMessages(c.var.store, session.id) })
    })

    .get('/ai-chat/sessions/:id/notes', (c) => {
      const contentMarkdown = getChatNotes(c.var.store, requireChat(c, c.req.param('id')).id)
      // Compared with null and not by truth, so notes that were emptied still come back as notes.
      return c.json<ChatNotesReply>({ notes: contentMarkdown === null ? null : { contentMarkdown } })
    })

    .put('/ai-chat/sessions/:id/notes', async (c) => {
      const { contentMarkdown } = await readBody(c, notes)
      setChatNotes(c.var.store, requireChat(c, c.req.param('id')).id, contentMarkdown)
      return c.json<ChatNotesReply>({ notes: { contentMarkdown } })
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
      const own = model.of(c.var.user.id)
      own.requireName()
      // Whatever can refuse the question runs before the stream opens, so the client gets a plain
      // error reply with its status. The prompt must also be built before the question is stored,
      // or the question would appear in its own history.
      const { cite, ...prompt } = promptOf(c, session, content)
      return streamEvents<ChatStreamEvent>(c, async (send, signal) => {
        // Before the answer, so that it is not lost with it.
        const userMessage = appendChatMessage(c.var.store, session.id, { role: 'user', content })
        // Gathers what the client has been sent, because a stopped write rejects and returns no
        // text.
        let written = ''
        const onChunk = (piece: string) => {
          written += piece
          if (piece) send({ type: 'content', content: piece })
        }
        // A stop after some words makes those words the answer, which is then cited and stored
        // like a full one. A stop before the first word, or a failure of the model, is thrown on,
        // and the chat keeps the question alone.
        const answer = await own.write({ ...prompt, onChunk }, signal).catch((error: unknown) => {
          // Whoever stopped the answer has read this much of it.
          if (signal.aborted && written.trim()) return cutShort(written)
          throw error
        })
        if (!answer.trim()) throw new Refusal(502, 'LANGUAGE_MODEL_FAILED', FAILURE_SENTENCES.cloudModelSilent)
        // It may have been deleted while the model wrote.
        requireChat(c, session.id)
        // The client has seen the raw pieces, markers included. Citing may renumber or drop
        // markers, so the last event carries the stored message to replace them.
        const assistantMessage = appendChatMessage(c.var.store, session.id, { role: 'assistant', ...cite(answer) })
        return { type: 'done', assistantMessage, userMessage: { id: userMessage.id } }
      })
    })

    .get('/transcribe/:mediaId/chat', (c) => {
      const { store, user } = c.var
      // The media may belong to somebody else who shared it. The chat is looked up by the reader's
      // id, so readers of one recording each see their own. A recording without a transcript has
      // no chat yet.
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

/**
 * Narrows a possible miss to a chat or a 404. It is also called a second time during streaming,
 * just to learn whether the chat still exists.
 */
function requireChat(c: Context<UserEnv>, id: string): ChatSession {
  const session = findChatSession(c.var.store, c.var.user.id, id)
  if (!session) throw notFound('Chat')
  return session
}

/**
 * The first three fields go to the model. cite stays behind and remembers the sources that the
 * prompt was built from, so an answer must be cited by the function that came with its prompt.
 */
interface ChatPrompt {
  system: string
  transcript: string
  prompt: string
  /** What an answer refers to. */
  cite(answer: string): { content: string; citations: Citation[] }
}

/**
 * Chooses between two readings. A chat with one source and the 'thorough' profile reads the whole
 * transcript. With 'fast', the passages are searched first, and the whole transcript is still read
 * if they are not places. A chat with no source or several is answered from passages, whatever its
 * profile.
 */
function promptOf(c: Context<UserEnv>, chat: ChatSession, asked: string): ChatPrompt {
  const { store, user } = c.var
  // A failed answer leaves its question in the chat, so the stored messages are sifted before they
  // become history.
  const answered = listChatMessages(store, chat.id).filter(isAnswered)
  const chatHistory = answered.map(({ role, content }) => ({ role, text: content }))
  // The new question isn't stored yet, so the last one found here is the one before it.
  const previousQuestion = chatHistory.findLast(({ role }) => role === 'user')?.text
  const [source, ...others] = chat.sources
  const recording = source && others.length === 0 ? requireTranscript(c, source.sourceId) : null
  // Refuses a chat with one private recording outright. For the other chats, the choice of what
  // may be read lies with findPassages.
  if (recording && isPrivate(recording)) throw new Refusal(403, 'PRIVATE', FAILURE_SENTENCES.recordingPrivate)
  const found =
    recording && chat.modelProfile === 'thorough'
      ? null
      : findPassages(store, user.id, chat, { question: asked, previousQuestion })
  // Holds both when nothing was searched and when the search found no places.
  if (source && recording && !found?.arePlaces) {
    const transcriptText = timedTranscriptText(recording)
    if (!transcriptText.trim()) throw noWords()
    const { system, transcript, question } = meetingQuestionPrompt({ question: asked, transcriptText, chatHistory })
    const cited = { id: source.sourceId, title: source.sourceTitle }
    // There is one recording here, so the times in the answer all point to it.
    return { system, transcript, prompt: askPrompt(transcript, question), cite: (answer) => citeMoments(answer, cited) }
  }
  const passages = found?.passages ?? []
  if (passages.length === 0) throw noWords()
  const { system, transcript, question } = passagesPrompt(asked, passages, { history: chatHistory, now: store.now() })
  return {
    system,
    transcript,
    prompt: askPrompt(transcript, question),
    // The numbers in the answer refer to the passages as the prompt listed them, so this must be
    // the same list in the same order.
    cite: (answer) => citePassages(answer, passages),
  }
}

/**
 * Both readings end here when there is nothing to read: a blank transcript, or no passage found.
 */
function noWords(): Refusal {
  return new Refusal(409, 'NO_TRANSCRIPT', FAILURE_SENTENCES.recordingWithoutWords)
}
