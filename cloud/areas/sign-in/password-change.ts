import { setPasswordHash, type User } from '@cloud/areas/account/users'
import { deleteSignInMail } from '@cloud/areas/mail/mail'
import type { Store } from '@cloud/store/store'
import { endAuthSessionsOf } from './auth-sessions'
import { deleteEmailLink } from './email-links'
import { clearPasswordAttempts } from './password-attempts'

/** Also closes the other ways into the account: the signed-in devices, and a reset link that is still open. */
export function changePassword(store: Store, user: User, passwordHash: string, keptSessionId?: string): void {
  store.transaction(() => {
    setPasswordHash(store, user.id, passwordHash)
    endAuthSessionsOf(store, user.id, { except: keptSessionId })
    deleteEmailLink(store, user.id, 'reset')
    clearPasswordAttempts(store, user.email)
    deleteSignInMail(store, user.email)
  })
}
