/*
 * Reads, creates, changes and deletes chats in the cloud, and streams the answer to a message.
 * Adding to a chat's notes takes a read and then a write of the whole text, so those additions
 * wait for each other in a queue that the module holds. Deleting messages does not address the
 * chat itself but pushes one sync operation for each message. Failures reach the caller
 * throughout; only stray events in a stream are passed over.
 */
import { badReply, fetchWithAuth, readJsonWithLimit, sendJson } from '@renderer/lib/cloud/client'
import { postForEvents } from '@renderer/lib/cloud/event-stream'
import { apiPath } from '@renderer/lib/cloud/path'
import type {
  ChatMessage,
  ChatNotesReply,
  ChatSessionDetail,
  ChatSessionsPage,
  ChatStreamEvent,
  CreatedChatSession,
  NewChatSession,
  RecordingChat,
} from '@shared/cloud/ai-chat'
import { parseSseLines } from '@shared/cloud/event-stream'
import type { AskModelProfile } from '@shared/cloud/meeting-chat'
import type { SyncOperation } from '@shared/cloud/synced-changes'
import { isRecord, parseJson } from '@shared/json'

export function getTranscriptChatHistory(mediaId: string): Promise<RecordingChat> {
  return readJsonWithLimit(apiPath`/transcribe/${mediaId}/chat`)
}

export function listCloudChatSessions(): Promise<ChatSessionsPage> {
  return readJsonWithLimit(apiPath`/ai-chat/sessions`)
}

export function createChatSession(session: NewChatSession): Promise<Partial<CreatedChatSession>> {
  return sendJson('POST', apiPath`/ai-chat/sessions`, session)
}

export function getCloudChat(id: string): Promise<ChatSessionDetail> {
  return readJsonWithLimit(apiPath`/ai-chat/sessions/${id}`)
}

/** Markdown. Empty while nothing was saved to them. */
export async function getChatNotes(id: string): Promise<string> {
  const { notes } = await readJsonWithLimit<Partial<ChatNotesReply>>(apiPath`/ai-chat/sessions/${id}/notes`)
  // Taken for no notes, an odd reply would erase those that are there.
  if (notes === undefined) throw badReply()
  // Null is the valid answer for a chat without notes and becomes an empty text.
  return notes?.contentMarkdown ?? ''
}

/** One at a time: each writes back all that it has read. */
let savingNotes: Promise<unknown> = Promise.resolve()

export function appendToChatNotes(id: string, addition: string): Promise<void> {
  // The read belongs inside the queued step. Done earlier, two quick additions would read the same
  // notes and the second write would drop the first. The queue is shared by all chats, so an
  // addition to one also waits for another's.
  const saved = savingNotes.then(async () => {
    const earlier = (await getChatNotes(id)).trimEnd()
    // Notes `A` and the addition `B` become `A`, a rule between blank lines, then `B`. Notes of
    // nothing but white space are replaced by `B` alone.
    const contentMarkdown = earlier ? `${earlier}\n\n---\n\n${addition}` : addition
    await sendJson('PUT', apiPath`/ai-chat/sessions/${id}/notes`, { contentMarkdown })
  })
  // The queue continues from a promise that has swallowed the failure, or one failed save would
  // keep all later ones from running. `saved` still rejects to its own caller.
  savingNotes = saved.catch(() => {})
  return saved
}

export async function setChatModelProfile(id: string, modelProfile: AskModelProfile): Promise<void> {
  await sendJson('PATCH', apiPath`/ai-chat/sessions/${id}`, { modelProfile })
}

export async function deleteCloudChatSession(id: string): Promise<void> {
  await fetchWithAuth(apiPath`/ai-chat/sessions/${id}`, { method: 'DELETE' })
}

export async function deleteChatMessages(messages: readonly ChatMessage[]): Promise<void> {
  // If a message is stamped 12:00:05 and the clock here says 12:00:00, `changedAt` is 12:00:05, so
  // the deletion is not dated before its message.
  const ops = messages.map(
    ({ id, createdAt }): SyncOperation => ({
      opId: crypto.randomUUID(),
      entityType: 'ai_chat_message',
      entityId: id,
      opType: 'delete',
      payload: null,
      // The service's clock may be ahead of this computer's.
      changedAt: Math.max(Date.now(), Date.parse(createdAt)),
    }),
  )
  await sendJson('POST', apiPath`/sync/ai-chat/push`, { ops })
}

/**
 * `satisfies` refuses a name that is no event type but does not demand the full set: a type added
 * to `ChatStreamEvent` is skipped without a warning until it is listed here.
 */
const EVENT_TYPES: readonly unknown[] = ['content', 'done', 'error'] satisfies ChatStreamEvent['type'][]

/** Throws as `postForEvents` does. What is no event of a chat is skipped. */
export async function* sendAIChatMessageStreaming(
  sessionId: string,
  content: string,
  signal?: AbortSignal,
): AsyncGenerator<ChatStreamEvent> {
  const endpoint = apiPath`/ai-chat/sessions/${sessionId}/messages/stream`
  for await (const { data } of postForEvents(endpoint, { content }, { signal, parse: parseSseLines })) {
    const event = parseJson(data)
    // Only the length is logged, which keeps the words of the chat out of the log.
    if (!isRecord(event)) console.warn('[AI Chat stream] unparseable event:', data.length)
    else if (EVENT_TYPES.includes(event.type)) yield event as unknown as ChatStreamEvent
  }
}
