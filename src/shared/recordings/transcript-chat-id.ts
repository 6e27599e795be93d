import type { StagingId } from '../ids'
import { LOCAL_ID_PREFIX, localIdOf, stagingIdOf } from './ids'

/** The on-device chat of one person over one recording, which both may be known to several accounts of this computer. */
export function localChatIdOf(recordingId: string, userId: string | null): string {
  const stagingId = stagingIdOf(recordingId)
  return `${LOCAL_ID_PREFIX}transcript-chat:${stagingId ? localIdOf(stagingId) : recordingId}:${userId}`
}

/** The staging id of the recording that such a chat is about, while the chat is named by it. */
export function stagingIdOfChat(chatId: string, userId: string): StagingId | null {
  const [prefix, suffix] = [`${LOCAL_ID_PREFIX}transcript-chat:`, `:${userId}`]
  const isOwn = chatId.startsWith(prefix) && chatId.endsWith(suffix)
  return isOwn ? stagingIdOf(chatId.slice(prefix.length, -suffix.length)) : null
}
