/** Chats with the language model on this computer. They are kept here and never sent anywhere. Nothing here rejects. */
import type { LocalChatMessageRow, LocalChatSessionRow } from '@bridge/namespaces/local-chat'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { LOCAL_AI_MODEL_AUTO } from '@renderer/lib/local-mode/default-ai-model'
import type { ChatSession } from '@shared/cloud/ai-chat'
import type { ChatTurn } from '@shared/cloud/meeting-chat'
import { errorMessage } from '@shared/errors'
import { isSameRecording } from '@shared/recordings/ids'
import { isChatOfMeeting } from '@shared/recordings/meeting-chat-id'
import { localChatIdOf } from '@shared/recordings/transcript-chat-id'

/**
 * `isLocalChatSessionId` goes by this prefix alone, without a look at what is stored.
 */
const LOCAL_PREFIX = 'local:'

/**
 * `mapLocalRowToSession` sets both extra fields; a session listed by the cloud can do without
 * them.
 */
export interface ListedChatSession extends ChatSession {
  isLocalOnly?: boolean
  localModelUsed?: string
}

interface NewLocalMessage {
  sessionId: string
  role: ChatTurn['role']
  content: string
  /** With these a missing session is created under `sessionId`. */
  session?: { userId: string; title?: string; sourceTranscriptId?: string; modelUsed?: string }
}

/**
 * Null, undefined and an empty id count as not local. `useDeleteChatSession` relies on this to
 * leave the cloud out for a local chat.
 */
export function isLocalChatSessionId(id: string | null | undefined): boolean {
  return id?.startsWith(LOCAL_PREFIX) ?? false
}

/**
 * Callers must look at `ok`: a refusal in the reply and a call that threw both come back as `ok:
 * false` with a text.
 */
export async function appendLocalChatMessage({
  session,
  ...message
}: NewLocalMessage): Promise<{ ok: true; messageId: string } | { ok: false; error: string }> {
  try {
    // The default model stands before the spread, so a `modelUsed` in `session` wins over it.
    // Without `session`, `ensureSession` is undefined and no session is asked for.
    const reply = await desktop.localChat.appendMessage({
      ...message,
      ensureSession: session && { modelUsed: LOCAL_AI_MODEL_AUTO, ...session },
    })
    return 'messageId' in reply ? { ok: true, messageId: reply.messageId } : { ok: false, error: reply.error }
  } catch (error) {
    console.warn('[local-chat-bridge] append failed:', error)
    return { ok: false, error: errorMessage(error) }
  }
}

/**
 * An empty id gives an empty list without a call. A failed read is logged and gives one too, so an
 * empty result does not prove that nothing was asked.
 */
export async function getLocalTranscriptChatHistory(sessionId: string): Promise<LocalChatMessageRow[]> {
  const failed = logFailure('[local-chat-bridge] history not read:')
  return (sessionId && (await desktop.localChat.listMessages(sessionId).catch(failed))) || []
}

/** What was asked about a recording here: first beside the live meeting, then in its own chat. */
export async function getLocalChatOfRecording(recordingId: string, userId: string | null) {
  const sessions = await listLocalChatSessions(userId)
  const ofMeeting = sessions.filter(
    ({ id, source_transcript_id }) => isChatOfMeeting(id) && isSameRecording(source_transcript_id, recordingId),
  )
  // The id of the recording's own chat is derived, not looked up, so its history is asked for even
  // when the list of sessions came back empty.
  const ids = [...ofMeeting.map(({ id }) => id), localChatIdOf(recordingId, userId)]
  // `Promise.all` keeps the order of `ids` whichever read ends first. Two messages beside the
  // meeting and three in the own chat give five, the meeting's two in front. A history that cannot
  // be read adds nothing and leaves the others intact.
  return (await Promise.all(ids.map(getLocalTranscriptChatHistory))).flat()
}

export async function listLocalChatSessions(userId: string | null): Promise<LocalChatSessionRow[]> {
  const failed = logFailure('[local-chat-bridge] list not read:')
  return (userId && (await desktop.localChat.listSessionsForUser(userId).catch(failed))) || []
}

/**
 * True means that the call resolved, whatever it resolved with. `useDeleteChatSession` turns false
 * into an error for the person.
 */
export async function deleteLocalChatSession(sessionId: string): Promise<boolean> {
  if (!sessionId) return false
  return desktop.localChat.deleteSession(sessionId).then(
    () => true,
    (error) => {
      console.warn('[local-chat-bridge] delete failed:', error)
      return false
    },
  )
}

/** In the shape in which the cloud lists a chat. */
export function mapLocalRowToSession(row: LocalChatSessionRow): ListedChatSession {
  const hasSource = row.source_transcript_id !== null
  // The times become ISO text because `merge` sorts cloud and local chats by comparing `updatedAt`
  // as text. `messageCount` is 0 for every local chat, so it cannot tell an empty one from a full
  // one.
  return {
    id: row.id,
    title: row.title,
    scopeType: hasSource ? 'single_transcript' : 'cross_meeting',
    modelProfile: 'thorough',
    contextMode: 'auto',
    sourceCount: hasSource ? 1 : 0,
    messageCount: 0,
    hasNotes: false,
    isShared: false,
    isLinkShared: false,
    isOwner: true,
    canEdit: true,
    recipientCount: 0,
    sources: row.source_transcript_id ? [{ sourceId: row.source_transcript_id, sourceTitle: row.title ?? '' }] : [],
    createdAt: new Date(row.created_at).toISOString(),
    updatedAt: new Date(row.updated_at).toISOString(),
    isLocalOnly: true,
    localModelUsed: row.model_used,
  }
}
