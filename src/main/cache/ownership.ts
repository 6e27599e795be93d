/** Only what can be fetched again is emptied here: never a queue, a note or a recording made on this computer. */

import { settings } from '@bridge/namespaces/settings'
import { clearBlueprintCache } from '@main/database/cache/blueprint-cache'
import { clearCacheEntries } from '@main/database/cache/cache-entries'
import { clearCachedSessions } from '@main/database/cache/cached-sessions'
import { clearCachedTranscripts, purgeCachedTranscriptsForOtherUsers } from '@main/database/cache/cached-transcripts'
import { clearCalendarEvents } from '@main/database/cache/calendar-events'
import { clearPromptCache } from '@main/database/cache/prompt-cache'
import { exchangePermissions, holdsCachesOfAnotherUser, PERMISSIONS } from '@main/database/permissions'
import { readSetting, writeSetting } from '@main/database/settings'
import { type Db, transaction } from '@main/database/statements'
import { deleteSyncState, forgetPullCursors, readSyncState, writeSyncState } from '@main/database/sync/sync-state'
import { getCurrentUserId } from '@main/session'
import { broadcast } from '@main/window/push'
import { asUserId, type UserId } from '@shared/ids'

/** At each sign-in, because the last person may have left without a sign-out. */
export function setCacheOwner(db: Db, userId: UserId): void {
  const previous = readSyncState(db, 'cache_owner')
  transaction(db, () => {
    purgeCachedTranscriptsForOtherUsers(db, userId)
    if (previous === userId) return
    clearSharedCaches(db)
    forgetAccountCopies(db)
    if (previous) exchangePermissions(db, asUserId(previous), userId)
    // With the last person's cursors, this one would never receive what is older than them.
    forgetPullCursors(db)
    writeSyncState(db, 'cache_owner', userId)
  })
  if (previous === userId) return
  for (const key of [...PERMISSIONS, 'summary_style'] as const) {
    broadcast(settings.onSettingsChanged, { key, value: readSetting(db, key) ?? '' })
  }
}

/**
 * Otherwise the next person's recordings are spelled and summarised by them. Words that no account has yet belong to the
 * computer.
 */
function forgetAccountCopies(db: Db): void {
  if (readSetting(db, 'custom_vocabulary_account_synced')) writeSetting(db, 'custom_vocabulary', '[]')
  writeSetting(db, 'term_pack_vocabulary', '[]')
  writeSetting(db, 'summary_style', '')
}

/**
 * The connection for a cache that has no owner column. The change of owner at sign-in can have failed, on a full disk or
 * in a damaged file: it is then tried again, and throws rather than return the previous user's rows.
 */
export function withCurrentOwner(db: Db): Db {
  const userId = getCurrentUserId()
  if (userId && holdsCachesOfAnotherUser(db, userId)) setCacheOwner(db, userId)
  return db
}

/** The clean-up of a sign-out. It can arrive late, and then must leave the next person's caches alone. */
export function clearAllUserData(db: Db, signedInUserId: UserId | null, leavingUserId: UserId | null): void {
  const owner = readSyncState(db, 'cache_owner')
  const userId = leavingUserId ?? signedInUserId ?? (owner ? asUserId(owner) : null)
  if (signedInUserId && userId !== signedInUserId) {
    // Their other caches went when this user signed in.
    clearCacheEntries(db, userId)
    return
  }
  transaction(db, () => {
    clearSharedCaches(db)
    if (!userId) return
    clearCachedTranscripts(db, userId)
    clearCacheEntries(db, userId)
  })
}

/** The caches that hold one person's things at a time. */
function clearSharedCaches(db: Db): void {
  clearCachedSessions(db)
  clearCacheEntries(db, null)
  clearBlueprintCache(db)
  clearPromptCache(db)
  clearCalendarEvents(db)
  deleteSyncState(db, 'last_sync_time')
}
