import { LOCAL_ID_PREFIX, localIdOf, stagingIdOf } from './ids'

/** The on-device chat of one person over one recording, which both may be known to several accounts of this computer. */
export function localChatIdOf(recordingId: string, userId: string | null): string {
  const stagingId = stagingIdOf(recordingId)
  return `${LOCAL_ID_PREFIX}transcript-chat:${stagingId ? localIdOf(stagingId) : recordingId}:${userId}`
}
