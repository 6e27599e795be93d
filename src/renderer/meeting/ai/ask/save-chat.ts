/** Copies of a question and its answer, for the recording's later chat. A failure is logged and never reaches the person. */
import { sendJson } from '@renderer/lib/cloud/client'
import { apiPath } from '@renderer/lib/cloud/path'
import { desktop } from '@renderer/lib/desktop'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { isLiveMeetingStatus, type MeetingState } from '@renderer/meeting/state/meeting-state'
import type { MeetingChatSaveInput, SavedChatMessage } from '@shared/cloud/meeting-chat'
import { localChatIdOfMeeting } from '@shared/recordings/meeting-chat-id'

type LocalChatMeeting = Pick<MeetingState, 'meetingSessionId' | 'title' | 'transcriptId'>

/** Null unless a cloud meeting is live. */
export function resolveCloudChatSessionId(
  meeting: Pick<MeetingState, 'isOfflineMode' | 'status' | 'streamingSessionId'>,
): string | null {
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
  { meetingSessionId, title, transcriptId }: LocalChatMeeting,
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
