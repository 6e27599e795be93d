import type { IpcSuccessResult } from '@shared/results'
import type * as z from 'zod'
import { request } from '../operations'
import type * as schemas from '../schemas/cache'

/** An object of the cloud service, kept as it came. Whoever reads it back checks its shape. */
export type CachedObject = object

export type CachedSessionsStats = z.infer<typeof schemas.sessionsStats>

export const cache = {
  getSessions: request<(limit?: number) => CachedObject[]>('cache:get-sessions'),
  getTranscripts: request<(limit?: number) => CachedObject[]>('cache:get-transcripts'),
  getTranscriptDetail: request<(id: string) => CachedObject | null>('cache:get-transcript-detail'),
  /** Whether one of the ids is the transcript, media or session id of a cached recording that is kept private. */
  namesPrivateRecording: request<(ids: string[]) => boolean>('cache:names-private-recording'),
  getLastSync: request<() => number | null>('cache:get-last-sync'),
  getUserProfile: request<(userId: string) => CachedObject | null>('cache:get-user-profile'),
  getChatSessions: request<(userId: string) => CachedObject[]>('cache:get-chat-sessions'),
  getProjects: request<(userId: string) => CachedObject[]>('cache:get-projects'),
  clearAllUserData: request<(userId: string | null) => IpcSuccessResult>('cache:clear-all-user-data'),
  /**
   * A long list comes in parts. The first names the whole list in `listedIds`, and all others are removed. The rest come
   * with an empty one.
   */
  setTranscripts:
    request<(transcripts: CachedObject[], listedIds?: string[]) => IpcSuccessResult>('cache:set-transcripts'),
  setTranscriptDetail: request<(id: string, detail: CachedObject) => IpcSuccessResult>('cache:set-transcript-detail'),
  setUserProfile: request<(userId: string, profile: CachedObject) => IpcSuccessResult>('cache:set-user-profile'),
  setChatSessions: request<(userId: string, sessions: CachedObject[]) => IpcSuccessResult>('cache:set-chat-sessions'),
  setProjects: request<(userId: string, projects: CachedObject[]) => IpcSuccessResult>('cache:set-projects'),
  setSessions: request<(sessions: CachedObject[]) => IpcSuccessResult>('cache:set-sessions'),
  deleteTranscript:
    request<(id: string) => IpcSuccessResult<{ removed: number }, { removed: 0 }>>('cache:delete-transcript'),
  patchTranscriptTranslatedTo: request<(id: string, language: string | null) => IpcSuccessResult<{ updated: boolean }>>(
    'cache:patch-transcript-translated-to',
  ),
  setSessionsStats: request<(stats: CachedSessionsStats) => IpcSuccessResult>('cache:set-sessions-stats'),
  setChatMessages:
    request<(userId: string, chatSessionId: string, messages: CachedObject[]) => IpcSuccessResult>(
      'cache:set-chat-messages',
    ),
  setAnalyticsSummary:
    request<(userId: string, rangeKey: string, summary: CachedObject) => IpcSuccessResult>(
      'cache:set-analytics-summary',
    ),
}
