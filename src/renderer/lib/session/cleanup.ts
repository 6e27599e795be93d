import { desktop } from '@renderer/lib/desktop'
import { localStore } from '@renderer/lib/local-store'
import type { QueryClient } from '@tanstack/react-query'
import { resetUserStores } from './user-keys'

/** Keys that hold one user's view state without naming the user. New keys use `namespacedCacheKey` instead. */
const USER_LOCAL_STORAGE_KEYS = ['quorvel_library_access_v1']

/**
 * Removes what this computer has cached of a user; recordings that are not in the cloud yet stay, under their owner.
 * It signs nobody out: the caller does that afterwards. Never rejects.
 */
export async function performSignOutCleanup(queryCache?: QueryClient, currentUserId?: string | null): Promise<void> {
  console.info('[SignOutCleanup] Starting user-data cleanup...')
  for (const key of USER_LOCAL_STORAGE_KEYS) localStore.remove(key)
  await attempt('SQLite cleanup failed:', async () => {
    const reply = await desktop.cache.clearAllUserData(currentUserId ?? null)
    if (!reply.success) throw new Error(reply.error)
  })
  await attempt('Cached token clear failed:', () => desktop.auth.clearCachedToken())
  await attempt('Backup cleanup failed (preserving data):', async () => {
    const { cleanupBackupsScoped } = await import('@renderer/lib/recovery/backups/sign-out')
    await cleanupBackupsScoped(currentUserId)
  })
  // Last: the views on screen fetch again when their cache goes, and would refill what was just emptied.
  forgetUserInPage(queryCache)
  console.info('[SignOutCleanup] User-data cleanup complete')
}

/** The share of the clean-up that each window does for itself. */
export function forgetUserInPage(queryCache?: QueryClient): void {
  queryCache?.clear()
  resetUserStores()
}

async function attempt(failure: string, step: () => Promise<unknown>): Promise<void> {
  try {
    await step()
  } catch (error) {
    console.warn(`[SignOutCleanup] ${failure}`, error)
  }
}
