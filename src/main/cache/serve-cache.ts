/*
 * Answers the page's calls on the `cache` namespace by checking their arguments against schemas
 * and handing them to the database functions. Reads go through `valueOr` with an empty list, null
 * or false to fall back on, writes through `successReply`. Inside these, `forUser` supplies the
 * database and the signed-in user, and `forNamedUser` also compares that user with the id the page
 * sent first. Storing sessions or transcripts moves one sync time, which `getLastSync` reads.
 */
import { cache } from '@bridge/namespaces/cache'
import { cachedList, cachedObject, limit, sessionsStats } from '@bridge/schemas/cache'
import { id } from '@bridge/schemas/common'
import * as entries from '@main/database/cache/cache-entries'
import { getCachedSessions, upsertAndPruneSessions } from '@main/database/cache/cached-sessions'
import * as transcripts from '@main/database/cache/cached-transcripts'
import { getDatabase } from '@main/database/connection'
import { forUser } from '@main/database/for-user'
import type { Db } from '@main/database/statements'
import { getLastSyncTime, setLastSyncTime } from '@main/database/sync/sync-state'
import { keepCollections } from '@main/offline/recordings/file-by-rules'
import { isNoUser, successReply, valueOr } from '@main/replies'
import { serve } from '@main/serve'
import { getCurrentUserId } from '@main/session'
import { AppError } from '@shared/errors'
import { asUserId, type UserId } from '@shared/ids'
import { NO_USER } from '@shared/results'
import * as z from 'zod'
import { clearAllUserData, withCurrentOwner } from './ownership'

/**
 * The `clearAllUserData` entry goes without `forUser`, so it is not refused for want of a
 * signed-in user. A missing argument, null and an empty text all reach `clearAllUserData` as null.
 */
export function serveCache(): void {
  serve(cache, {
    getSessions: {
      args: [limit],
      run: valueOr(
        [],
        forUser((db, _, count) => getCachedSessions(withCurrentOwner(db), count)),
      ),
    },
    setSessions: {
      args: [cachedList],
      run: successReply(
        forUser((db, _, sessions) => {
          // Storing comes before the time: if it throws, the next line is skipped and the last
          // sync time does not claim a sync that failed.
          upsertAndPruneSessions(withCurrentOwner(db), sessions)
          setLastSyncTime(db, Date.now())
        }),
        describeFailure,
      ),
    },
    setSessionsStats: {
      args: [sessionsStats],
      run: successReply(
        forUser((db, _, stats) => entries.setCachedSessionsStats(withCurrentOwner(db), stats)),
        describeFailure,
      ),
    },
    getLastSync: valueOr(null, forUser(getLastSyncTime)),

    getTranscripts: { args: [limit], run: valueOr([], forUser(transcripts.getCachedTranscripts)) },
    namesPrivateRecording: {
      args: [z.array(z.string())],
      run: valueOr(false, forUser(transcripts.namesPrivateRecording)),
    },
    setTranscripts: {
      args: [cachedList, z.array(z.string()).optional()],
      run: successReply(
        forUser((db, userId, list, listedIds) => {
          // `listedIds` is undefined when the page sends the list alone.
          transcripts.upsertAndPruneTranscripts(db, userId, list, listedIds)
          // `setSessions` moves this same time, so it tells when either list was last stored, not
          // which of them.
          setLastSyncTime(db, Date.now())
        }),
        describeFailure,
      ),
    },
    deleteTranscript: {
      args: [id],
      run: successReply(
        forUser((db, userId, id) => ({ removed: transcripts.deleteCachedTranscript(db, userId, id) })),
        (error) => ({ ...describeFailure(error), removed: 0 }),
      ),
    },
    patchTranscriptTranslatedTo: {
      args: [id, z.string().nullable()],
      run: successReply(
        forUser((db, userId, id, language) => ({
          updated: transcripts.patchCachedTranscriptTranslatedTo(db, userId, id, language),
        })),
        describeFailure,
      ),
    },
    getTranscriptDetail: { args: [id], run: valueOr(null, forUser(transcripts.getCachedTranscriptDetail)) },
    setTranscriptDetail: {
      args: [id, cachedObject],
      run: successReply(forUser(transcripts.upsertTranscriptDetail), describeFailure),
    },

    getUserProfile: { args: [id], run: valueOr(null, forNamedUser(entries.getCachedUserProfile)) },
    getChatSessions: { args: [id], run: valueOr([], forNamedUser(entries.getCachedChatSessions)) },
    getProjects: { args: [id], run: valueOr([], forNamedUser(entries.getCachedProjects)) },
    setUserProfile: {
      args: [id, cachedObject],
      run: successReply(forNamedUser(entries.setCachedUserProfile), describeFailure),
    },
    setChatSessions: {
      args: [id, cachedList],
      run: successReply(forNamedUser(entries.setCachedChatSessions), describeFailure),
    },
    setProjects: {
      args: [id, cachedList],
      run: successReply(forNamedUser(keepCollections), describeFailure),
    },
    setChatMessages: {
      args: [id, id, cachedList],
      run: successReply(forNamedUser(entries.setCachedChatMessages), describeFailure),
    },
    setAnalyticsSummary: {
      args: [id, z.string(), cachedObject],
      run: successReply(forNamedUser(entries.setCachedAnalyticsSummary), describeFailure),
    },

    clearAllUserData: {
      args: [z.string().nullable().default(null)],
      run: successReply((_, userId) =>
        clearAllUserData(getDatabase(), getCurrentUserId(), userId ? asUserId(userId) : null),
      ),
    },
  })
}

/** Where a page names the user, anybody but the signed-in one is treated as signed out. */
function forNamedUser<Args extends unknown[], Reply>(work: (db: Db, userId: UserId, ...args: Args) => Reply) {
  // The page's first argument is used up here. Of `setChatMessages`' two ids, the first is
  // compared and the second becomes the first argument of `work` after `userId`.
  return forUser<[namedUserId: string, ...Args], Reply>((db, userId, namedUserId, ...args) => {
    // This stands before `work`, so a call that names somebody else reads and writes nothing.
    // `work` then gets the session's own id, not the page's text.
    if (namedUserId !== userId) throw new AppError(NO_USER.code, NO_USER.error)
    return work(db, userId, ...args)
  })
}

/**
 * Names a missing user alone. Any other error adds no field, so the page learns that the write
 * failed but not why; `deleteTranscript` still adds its `removed: 0`.
 */
function describeFailure(error: unknown): { error?: string } {
  return isNoUser(error) ? { error: 'no_user' } : {}
}
