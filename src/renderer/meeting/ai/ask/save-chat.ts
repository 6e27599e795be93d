/** Copies of a question and its answer, for the recording's later chat. A failure is logged and never reaches the person. */
import { sendJson } from '@renderer/lib/cloud/client'
import { apiPath } from '@renderer/lib/cloud/path'
import { desktop } from '@renderer/lib/desktop'
import { CLOUD_AI_MODEL } from '@renderer/lib/local-mode/default-ai-model'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { isLiveMeetingStatus, type MeetingState } from '@renderer/meeting/state/meeting-state'
import type { MeetingChatSaveInput, SavedChatMessage } from '@shared/cloud/meeting-chat'
import { localChatIdOfMeeting } from '@shared/recordings/meeting-chat-id'

type ChatMeeting = Pick<
  MeetingState,
  'meetingSessionId' | 'title' | 'transcriptId' | 'isOfflineMode' | 'status' | 'streamingSessionId'
>

/** With the recording in the cloud while that is being made, and else on this computer. */
export async function saveCloudRoundTrip(
  meeting: ChatMeeting,
  question: string,
  answer: string,
  { model, inputChars }: Pick<MeetingChatSaveInput, 'model' | 'inputChars'>,
): Promise<void> {
  const sessionId = resolveCloudChatSessionId(meeting)
  if (!(await saveMeetingChatMessage(sessionId, { role: 'user', content: question }))) {
    return persistLocalChatRoundTrip(meeting, model || CLOUD_AI_MODEL, question, answer)
  }
  const usage = { model, inputChars, outputChars: answer.length }
  await saveMeetingChatMessage(sessionId, { role: 'assistant', content: answer, ...usage })
}

/** Null unless a cloud meeting is live. */
export function resolveCloudChatSessionId(meeting: ChatMeeting): string | null {
  return !meeting.isOfflineMode && isLiveMeetingStatus(meeting.status) ? meeting.streamingSessionId : null
}

export async function saveMeetingChatMessage(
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

export async function persistLocalChatRoundTrip(
  { meetingSessionId, title, transcriptId }: ChatMeeting,
  modelUsed: string,
  question: string,
  answer: string,
): Promise<void> {
  const userId = getCurrentUserId()
  if (!userId || !meetingSessionId) return
  const sessionId = localChatIdOfMeeting(meetingSessionId)
  const ensureSession = { userId, title, sourceTranscriptId: transcriptId, modelUsed }
  try {
    for (const [role, content] of [
      ['user', question],
      ['assistant', answer],
    ] as const) {
      const reply = await desktop.localChat.appendMessage({ sessionId, role, content, ensureSession })
      if ('error' in reply) throw new Error(reply.error)
    }
  } catch (error) {
    console.warn('[Meeting] persistLocalChatRoundTrip failed:', error)
  }
}
