import { desktop } from '@renderer/lib/desktop'
import { setSentryRendererUser } from '@renderer/lib/errors/reporting'

let currentUserId: string | null = null

/** The user whom this page last named to the main process. */
export function getCurrentUserId(): string | null {
  return currentUserId
}

/** The main process scopes every row by this id. Resolves once it knows; never rejects. */
export async function pushCurrentUserToMain(userId: string | null): Promise<void> {
  currentUserId = userId
  setSentryRendererUser(userId)
  try {
    await desktop.auth.setCurrentUser(userId)
  } catch (error) {
    console.warn('[Session] could not tell the main process who is signed in:', error)
  }
}
