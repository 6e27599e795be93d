/** This computer's copy of each account's looks, so that the window is right before the account's preferences load. */
import { localStore } from '@renderer/lib/local-store'
import { type Looks, parseLooks } from './looks'

const LAST_USER_KEY = 'flow-v2:last-user'

export function storedLooksKey(userId: string): string {
  return `flow-v2:${userId}:looks`
}

export function readStoredLooks(userId: string | null | undefined): Looks | null {
  return userId ? parseLooks(localStore.readJson(storedLooksKey(userId))) : null
}

export function writeStoredLooks(userId: string, looks: Looks): void {
  localStore.writeJson(storedLooksKey(userId), looks)
}

/** Whose looks to paint in at start, while the session is still being read. */
export function readLastUserId(): string | null {
  return localStore.read(LAST_USER_KEY)
}

export function writeLastUserId(userId: string | null): void {
  if (userId) localStore.write(LAST_USER_KEY, userId)
  else localStore.remove(LAST_USER_KEY)
}
