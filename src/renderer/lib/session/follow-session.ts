/** Brings this page and the main process in step with the stored session, one change after the other. */

import { desktop } from '@renderer/lib/desktop'
import { queryClient } from '@renderer/lib/query-client'
import type { User } from '@supabase/auth-js'
import { forgetUserInPage } from './cleanup'
import { pushCurrentUserToMain } from './current-user'
import { readStoredSession, type StoredSession } from './stored-session'

let shownUserId: string | null = null
let lastStep: Promise<unknown> = Promise.resolve()

/** `show` is called only when the main process knows the user, and nothing of the previous one is left in the page. */
export function followStoredSession(show: (user: User | null) => void): Promise<void> {
  const step = lastStep.then(async () => {
    const session = await readStoredSession()
    const userId = session?.user.id ?? null
    // Messages arrive in order. The reply to this one waits for the keyring, which may be asking for its password.
    void pushTokenToMain(session)
    await pushCurrentUserToMain(userId)
    if (shownUserId !== null && shownUserId !== userId) {
      show(null)
      forgetUserInPage(queryClient)
    }
    shownUserId = userId
    show(session?.user ?? null)
  })
  lastStep = step.catch((error) => console.error('[Session] could not follow a change of the session:', error))
  return step
}

async function pushTokenToMain(session: StoredSession | null): Promise<void> {
  try {
    await desktop.auth.setToken({
      token: session?.access_token ?? null,
      expiresAt: session && session.expires_at * 1000,
    })
  } catch (error) {
    console.warn('[Session] could not hand the token to the main process:', error)
  }
}
