import { promptCache } from '@bridge/namespaces/prompt-cache'
import { runInBackground } from '@main/background'
import { requestCloud } from '@main/cloud/client'
import {
  getCachedPrompts,
  getCacheTimestamp,
  replacePromptCache,
  safeRowToData,
} from '@main/database/cache/prompt-cache'
import { getDatabase } from '@main/database/connection'
import { forUser } from '@main/database/for-user'
import { combineStops, type Stop } from '@main/lifecycle'
import { valueOr } from '@main/replies'
import { serve, withFailureReply } from '@main/serve'
import {
  getCurrentAccessToken,
  getCurrentUserId,
  onAccessTokenChanged,
  onUserChanged,
  withSession,
} from '@main/session'
import type { PullEvents } from '@main/sync/outbound/sync-scheduler'
import type { SyncEvents } from '@main/sync/recordings/service'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import type { Listenable } from '@shared/events'
import { isRecord } from '@shared/json'

const log = createLogger('Main')

export function servePromptCache(): Stop {
  serve(promptCache, {
    listCached: valueOr([], forUser(getCachedPrompts)),
    getCacheAge: withFailureReply(
      forUser((db, userId) => ageSince(getCacheTimestamp(db, userId))),
      () => ageSince(0),
    ),
    triggerSync: refreshUserPromptCacheFromServer,
  })
  return refreshAtEachSignIn()
}

/** A prompt that was written on another device meanwhile is then here too. */
export function refreshPromptsAfterSync({
  sync,
  outbound,
}: {
  sync: Listenable<Pick<SyncEvents, 'complete'>>
  outbound: { scheduler: Listenable<PullEvents> }
}): Stop {
  const refresh = () => runInBackground('[Main] user-prompt-cache refresh', refreshUserPromptCacheFromServer)
  return combineStops(
    sync.on('complete', refresh),
    outbound.scheduler.on('pull-complete', (entity, count) => entity === 'prompts' && count > 0 && refresh()),
  )
}

function ageSince(time: number): { ageMs: number } {
  return { ageMs: Date.now() - time }
}

let startedRefreshes = 0
/** The last one started among those that have written the snapshot. */
let newestWritten = 0

/**
 * A failure, and a response that is no list of prompts, leave the snapshot as it is. So does a response that comes after
 * that of a later refresh: it may hold prompts that are deleted by now.
 */
async function refreshUserPromptCacheFromServer(): Promise<{ ok: true; count: number } | { ok: false; error: string }> {
  const refresh = ++startedRefreshes
  try {
    const { userId, reply } = await withSession(async ({ userId }) => ({
      userId,
      reply: await requestCloud('/api/v1/protected/prompts'),
    }))
    if (!isRecord(reply) || !Array.isArray(reply.prompts)) return { ok: false, error: 'The response holds no prompts' }
    const prompts = reply.prompts.flatMap((prompt) => safeRowToData(prompt) ?? [])
    if (refresh > newestWritten) {
      replacePromptCache(getDatabase(), userId, prompts)
      newestWritten = refresh
    }
    return { ok: true, count: prompts.length }
  } catch (error) {
    return { ok: false, error: errorMessage(error) }
  }
}

/** Nobody is signed in when the process starts: a page brings the user and the token a moment later, in any order. */
function refreshAtEachSignIn(): Stop {
  let refreshedFor: string | null = null
  const refreshWhenDue = () => {
    const userId = getCurrentUserId()
    if (!userId) refreshedFor = null
    if (userId === refreshedFor || !getCurrentAccessToken()) return
    refreshedFor = userId
    runInBackground('[Main] user-prompt-cache app-start refresh', async () => {
      const result = await refreshUserPromptCacheFromServer()
      const outcome = result.ok ? `: cached ${result.count} prompts` : ` skipped: ${result.error}`
      log.info(`user-prompt-cache app-start refresh${outcome}`)
    })
  }
  return combineStops(onUserChanged(refreshWhenDue), onAccessTokenChanged(refreshWhenDue))
}
