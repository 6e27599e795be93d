/** Copies of a question and its answer, for the recording's later chat. A failure is logged and never reaches the person. */
import { sendJson } from '@renderer/lib/cloud/client'
import { apiPath } from '@renderer/lib/cloud/path'
import { desktop } from '@renderer/lib/desktop'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { isLiveMeetingStatus, type MeetingState } from '@renderer/meeting/state/meeting-state'
import type { MeetingChatSaveInput, SavedChatMessage } from '@shared/cloud/meeting-chat'

type LocalChatMeeting = Pick<MeetingState, 'meetingSessionId' | 'title' | 'transcriptId'>

let localSession: { key: string; sessionId: string } | null = null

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
  meeting: LocalChatMeeting,
  modelUsed: string,
  question: string,
  answer: string,
): Promise<void> {
  try {
    const sessionId = await findOrCreateLocalSession(meeting, modelUsed)
    if (!sessionId) return
    for (const [role, content] of [
      ['user', question],
      ['assistant', answer],
    ] as const) {
      const reply = await desktop.localChat.appendMessage({ sessionId, role, content })
      if ('error' in reply) throw new Error(reply.error)
    }
  } catch (error) {
    console.warn('[Meeting] persistLocalChatRoundTrip failed:', error)
  }
}

/** A meeting that has become a recording gets a new session, which names it and is deleted with it. */
async function findOrCreateLocalSession(
  { meetingSessionId, title, transcriptId }: LocalChatMeeting,
  modelUsed: string,
): Promise<string | null> {
  const userId = getCurrentUserId()
  if (!userId) return null
  const key = `${userId} ${meetingSessionId} ${transcriptId}`
  if (localSession?.key === key) return localSession.sessionId
  const created = await desktop.localChat.createSession({ userId, title, sourceTranscriptId: transcriptId, modelUsed })
  if (!created.ok) {
    console.warn('[Meeting] local-chat createSession failed:', created.error)
    return null
  }
  localSession = { key, sessionId: created.sessionId }
  return created.sessionId
}
