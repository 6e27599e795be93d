import { queryClient } from '@renderer/lib/query-client'
import { isNonEmptyText } from '@shared/json'
import { requestPasswordSession, revokeSession } from './auth-service'
import { performSignOutCleanup } from './cleanup'
import { readValue, writeValue } from './session-database'
import { readStoredSession, removeSession, type StoredSession, saveSession, withSessionLock } from './stored-session'

/** The address that the sign-in page fills in. */
export const REMEMBER_EMAIL_KEY = 'quorvel-remember-email'

export async function signInWithEmail(email: string, password: string): Promise<StoredSession> {
  const session = await requestPasswordSession(email, password)
  await beginSession(session)
  return session
}

/** A forced sign-out leaves its user's data behind, for their return. It goes before anybody else comes in. */
export function beginSession(session: StoredSession): Promise<void> {
  return withSessionLock(async () => {
    const previousId = await readValue('data-owner')
    if (isNonEmptyText(previousId) && previousId !== session.user.id) {
      await performSignOutCleanup(queryClient, previousId)
    }
    await writeValue('data-owner', session.user.id)
    await saveSession(session)
  })
}

/** Signs out on this computer. The service is told without waiting, so that it works offline too. */
export function signOut(): Promise<void> {
  return withSessionLock(async () => {
    const session = await readStoredSession()
    await removeSession('signed-out')
    if (!session) return
    revokeSession(session).catch((error) => console.warn('[Session] the service did not hear of the sign-out:', error))
  })
}
