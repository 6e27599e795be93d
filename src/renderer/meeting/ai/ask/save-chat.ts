/** Copies of a question and its answer, for the recording's later chat. A failure is logged and never reaches the person. */
import { sendJson } from '@renderer/lib/cloud/client'
import { apiPath } from '@renderer/lib/cloud/path'
import { desktop } from '@renderer/lib/desktop'
import { CLOUD_AI_MODEL } from '@renderer/lib/local-mode/default-ai-model'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { isLiveMeetingStatus, type MeetingState } from '@renderer/meeting/state/meeting-state'
import type { ChatTurn, MeetingChatSaveInput, SavedChatMessage } from '@shared/cloud/meeting-chat'
import { localChatIdOfMeeting } from '@shared/recordings/meeting-chat-id'
import type { AskAnswer } from './types'

type ChatMeeting = Pick<
  MeetingState,
  'meetingSessionId' | 'title' | 'transcriptId' | 'isOfflineMode' | 'status' | 'streamingSessionId'
>

/** A question or an answer, under the id by which it is deleted. */
export interface ChatCopy {
  id: string
  role: ChatTurn['role']
  text: string
}

/** With the recording in the cloud while that is being made, and else on this computer. */
export async function copyToRecording(
  meeting: ChatMeeting,
  messages: ChatCopy[],
  { source, model, inputChars }: Pick<AskAnswer, 'source' | 'model' | 'inputChars'>,
): Promise<void> {
  const sessionId = source === 'cloud' ? resolveCloudChatSessionId(meeting) : null
  for (const message of messages) {
    const { id, role, text: content } = message
    const usage = role === 'assistant' ? { model, inputChars, outputChars: content.length } : {}
    const isInCloud = await saveMeetingChatMessage(sessionId, { id, role, content, ...usage })
    if (!isInCloud) await persistLocalChatMessage(meeting, message, model || CLOUD_AI_MODEL)
  }
}

/** Null unless a cloud meeting is live. */
function resolveCloudChatSessionId(meeting: ChatMeeting): string | null {
  return !meeting.isOfflineMode && isLiveMeetingStatus(meeting.status) ? meeting.streamingSessionId : null
}

async function saveMeetingChatMessage(
  streamingSessionId: string | null,
  message: MeetingChatSaveInput,
): Promise<SavedChatMessage | null> {
  if (!streamingSessionId || !message.content.trim()) return null
  try {
    return await sendJson<SavedChatMessage>('POST', apiPath`/meetings/${streamingSessionId}/chat`, message)
  } catch (error) {
    console.warn(`[MeetingChat] save ${message.role} message failed:`, error)
    return null
  }
}

/** Only a question begins a chat: an answer may come after the recording was deleted. */
async function persistLocalChatMessage(
  { meetingSessionId, title, transcriptId }: ChatMeeting,
  { id, role, text: content }: ChatCopy,
  modelUsed: string,
): Promise<void> {
  const userId = getCurrentUserId()
  if (!userId || !meetingSessionId) return
  const sessionId = localChatIdOfMeeting(meetingSessionId)
  const ensureSession = role === 'user' ? { userId, title, sourceTranscriptId: transcriptId, modelUsed } : undefined
  try {
    const reply = await desktop.localChat.appendMessage({ id, sessionId, role, content, ensureSession })
    if ('error' in reply) throw new Error(reply.error)
  } catch (error) {
    console.warn('[Meeting] persistLocalChatRoundTrip failed:', error)
  }
}
