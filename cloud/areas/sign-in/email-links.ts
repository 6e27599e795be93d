import type { User } from '@cloud/areas/account/users'
import { hashToken, randomToken } from '@cloud/http/tokens'
import type { Store } from '@cloud/store/store'

type LinkPurpose = 'confirmation' | 'reset'

/** Returns the token for the link. An earlier link of that purpose stops working. */
export function createEmailLink(store: Store, userId: string, purpose: LinkPurpose, lifetimeMs: number): string {
  const token = randomToken()
  store.run(
    'INSERT OR REPLACE INTO email_links (user_id, purpose, token_hash, expires_at) VALUES (?, ?, ?, ?)',
    userId,
    purpose,
    hashToken(token),
    store.timeIn(lifetimeMs),
  )
  return token
}

export function findUserByEmailLink(store: Store, purpose: LinkPurpose, token: string): User | undefined {
  return store.get<User>(
    `SELECT users.* FROM email_links JOIN users ON users.id = user_id
     WHERE purpose = ? AND token_hash = ? AND expires_at > now()`,
    purpose,
    hashToken(token),
  )
}

export function deleteEmailLink(store: Store, userId: string, purpose: LinkPurpose): void {
  store.run('DELETE FROM email_links WHERE user_id = ? AND purpose = ?', userId, purpose)
}
