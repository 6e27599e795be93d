import type { StagingId } from '../ids'
import { LOCAL_ID_PREFIX, localIdOf, stagingIdOf } from './ids'

/** The on-device chat of one person over one recording, which both may be known to several accounts of this computer. */
export function localChatIdOf(recordingId: string, userId: string | null): string {
  const stagingId = stagingIdOf(recordingId)
  return `${LOCAL_ID_PREFIX}transcript-chat:${stagingId ? localIdOf(stagingId) : recordingId}:${userId}`
}

/** The recording that such a chat is about, by the id that it had when the chat was named. */
export function recordingIdOfChat(chatId: string, userId: string): string | null {
  const [prefix, suffix] = [`${LOCAL_ID_PREFIX}transcript-chat:`, `:${userId}`]
  const isOwn = chatId.startsWith(prefix) && chatId.endsWith(suffix)
  return isOwn ? chatId.slice(prefix.length, -suffix.length) : null
}

export function stagingIdOfChat(chatId: string, userId: string): StagingId | null {
  return stagingIdOf(recordingIdOfChat(chatId, userId))
}
