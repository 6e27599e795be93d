import { cache } from '@bridge/namespaces/cache'
import type { Call } from '@bridge/operations'
import * as entries from '@main/database/cache/cache-entries'
import { getCachedSessions, upsertAndPruneSessions } from '@main/database/cache/cached-sessions'
import * as transcripts from '@main/database/cache/cached-transcripts'
import { attempt, ownAnswerOr } from '@main/database/replies'
import type { Db } from '@main/database/statements'
import { getLastSyncTime, setLastSyncTime } from '@main/database/sync/sync-state'
import { createLogger } from '@main/log'
import { serve } from '@main/serve'
import { getCurrentUserId } from '@main/session'
import { clearAllUserData, withCurrentOwner } from './ownership'

const log = createLogger('IPC')

const SIGNED_OUT = { success: false, error: 'no_user' } as const

export function serveCache(): void {
  serve(cache, {
    getSessions: (_, limit) =>
      ownAnswerOr([], cache.getSessions, (db) => getCachedSessions(withCurrentOwner(db), limit)),
    setSessions: (_, sessions) =>
      writeOwn(cache.setSessions, (db) => {
        upsertAndPruneSessions(withCurrentOwner(db), sessions)
        setLastSyncTime(db, Date.now())
      }),
    setSessionsStats: (_, stats) =>
      writeOwn(cache.setSessionsStats, (db) => entries.setCachedSessionsStats(withCurrentOwner(db), stats)),
    getLastSync: () => ownAnswerOr(null, cache.getLastSync, getLastSyncTime),

    getTranscripts: (_, limit) =>
      ownAnswerOr([], cache.getTranscripts, (db, userId) => transcripts.getCachedTranscripts(db, userId, limit)),
    setTranscripts: (_, list) =>
      writeOwn(cache.setTranscripts, (db, userId) => {
        transcripts.upsertAndPruneTranscripts(db, userId, list)
        setLastSyncTime(db, Date.now())
      }),
    deleteTranscript: (_, id) => {
      const reply = writeOwn(cache.deleteTranscript, (db, userId) => ({
        removed: transcripts.deleteCachedTranscript(db, userId, id),
      }))
      return reply.success ? reply : { ...reply, removed: 0 }
    },
    patchTranscriptTranslatedTo: (_, id, language) =>
      writeOwn(cache.patchTranscriptTranslatedTo, (db, userId) => ({
        updated: transcripts.patchCachedTranscriptTranslatedTo(db, userId, id, language),
      })),
    getTranscriptDetail: (_, id) =>
      ownAnswerOr(null, cache.getTranscriptDetail, (db, userId) =>
        transcripts.getCachedTranscriptDetail(db, userId, id),
      ),
    setTranscriptDetail: (_, id, detail) =>
      writeOwn(cache.setTranscriptDetail, (db, userId) => transcripts.upsertTranscriptDetail(db, userId, id, detail)),

    getUserProfile: (_, userId) => readFor(userId, null, cache.getUserProfile, entries.getCachedUserProfile),
    getChatSessions: (_, userId) => readFor(userId, [], cache.getChatSessions, entries.getCachedChatSessions),
    getProjects: (_, userId) => readFor(userId, [], cache.getProjects, entries.getCachedProjects),
    setUserProfile: (_, userId, profile) =>
      writeFor(userId, cache.setUserProfile, (db) => entries.setCachedUserProfile(db, userId, profile)),
    setChatSessions: (_, userId, sessions) =>
      writeFor(userId, cache.setChatSessions, (db) => entries.setCachedChatSessions(db, userId, sessions)),
    setProjects: (_, userId, projects) =>
      writeFor(userId, cache.setProjects, (db) => entries.setCachedProjects(db, userId, projects)),
    setChatMessages: (_, userId, chatId, messages) =>
      writeFor(userId, cache.setChatMessages, (db) => entries.setCachedChatMessages(db, userId, chatId, messages)),
    setAnalyticsSummary: (_, userId, range, summary) =>
      writeFor(userId, cache.setAnalyticsSummary, (db) =>
        entries.setCachedAnalyticsSummary(db, userId, range, summary),
      ),

    clearAllUserData: (_, userId) =>
      attempt(cache.clearAllUserData, (db) => clearAllUserData(db, getCurrentUserId(), userId)),
  })
}

function writeOwn<Data>(call: Call, write: (db: Db, userId: string) => Data) {
  const userId = getCurrentUserId()
  if (userId) return attempt(call, (db) => write(db, userId))
  log.warn(`${call.channel} skipped: no signed-in user (cold-start race)`)
  return SIGNED_OUT
}

/** Where a page names the user, anybody but the signed-in one is treated as signed out. */
function writeFor(namedUserId: string, call: Call, write: (db: Db) => void) {
  return namedUserId === getCurrentUserId() ? writeOwn(call, write) : SIGNED_OUT
}

function readFor<Value>(
  namedUserId: string,
  neutral: NoInfer<Value>,
  call: Call,
  read: (db: Db, userId: string) => Value,
) {
  return namedUserId === getCurrentUserId() ? ownAnswerOr(neutral, call, read) : neutral
}
