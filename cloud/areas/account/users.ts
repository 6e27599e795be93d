/*
 * Holds the SQL for rows of the `users` table, from sign-up to deletion. The functions keep no
 * state and take the store as an argument, so a caller can combine them in a transaction. Two
 * rules hold for what they write: an address is normalised when it is stored and when it is looked
 * up, and an empty name is stored as NULL.
 */
import { randomUUID } from 'node:crypto'
import { normalizeEmail } from '@cloud/areas/mail/address'
import type { Store } from '@cloud/store/store'
import type { AiConsentDecision, ProfileChanges, UserRole, VoicePurpose } from '@shared/cloud/account'
import type { SignInProvider } from '@shared/cloud/sign-in'

export const MAX_NAME_LENGTH = 200

/**
 * Rows of `SELECT *` and `RETURNING *` are used as this type without conversion, so the fields
 * must be named like the columns.
 */
export interface User {
  id: string
  email: string
  /** How the account was made. */
  provider: 'email' | SignInProvider
  /**
   * Null while the account has no password.
   */
  password_hash: string | null
  /**
   * Null until the address is confirmed, then the time of the first confirmation.
   */
  confirmed_at: string | null
  full_name: string | null
  display_name: string | null
  avatar_url: string | null
  role: UserRole
  /**
   * Null until the person has chosen.
   */
  voice_purpose: VoicePurpose | null
  ai_consent: AiConsentDecision | null
  install_channel: string | null
  created_at: string
  updated_at: string
}

interface NewUser {
  email: string
  name: string
  provider: User['provider']
  passwordHash: string | null
  isConfirmed: boolean
  role?: UserRole
}

/**
 * The values must follow the order of the placeholders, in which the role stands before the
 * confirmation. A name of spaces alone becomes NULL. SQLite has no booleans, so `isConfirmed` is
 * passed as 1 or 0, and `iif` makes the present time or NULL of it.
 */
export function insertUser(store: Store, { email, name, provider, passwordHash, isConfirmed, role }: NewUser): User {
  return store.one<User>(
    `INSERT INTO users (id, email, full_name, provider, password_hash, role, confirmed_at, created_at, updated_at)
     VALUES (?, ?, nullif(trim(?), ''), ?, ?, ?, iif(?, now(), NULL), now(), now())
     RETURNING *`,
    randomUUID(),
    normalizeEmail(email),
    name,
    provider,
    passwordHash,
    role ?? 'user',
    Number(isConfirmed),
  )
}

export function getUser(store: Store, id: string): User | undefined {
  return store.get<User>('SELECT * FROM users WHERE id = ?', id)
}

/**
 * Normalises like `insertUser`, otherwise an address typed in another form would miss its row.
 */
export function findUserByEmail(store: Store, email: string): User | undefined {
  return store.get<User>('SELECT * FROM users WHERE email = ?', normalizeEmail(email))
}

/**
 * `??` is enough because empty names are stored as NULL: without a display name the full name is
 * used, without both the address.
 */
export function nameOfUser({ display_name, full_name, email }: User): string {
  return display_name ?? full_name ?? email
}

export function listUsersWithoutPassword(store: Store, provider: SignInProvider): User[] {
  return store.all<User>('SELECT * FROM users WHERE provider = ? AND password_hash IS NULL ORDER BY email', provider)
}

/**
 * Confirming again changes nothing, so the first time is kept.
 */
export function confirmUser(store: Store, id: string): void {
  store.run('UPDATE users SET confirmed_at = now(), updated_at = now() WHERE id = ? AND confirmed_at IS NULL', id)
}

export function setPasswordHash(store: Store, id: string, passwordHash: string): void {
  store.run('UPDATE users SET password_hash = ?, updated_at = now() WHERE id = ?', passwordHash, id)
}

/**
 * A field left out arrives as NULL, and `coalesce` keeps the old value. An empty text is not NULL,
 * so it gets through, and `nullif` clears the column. With `{ full_name: '', display_name: ' Mara
 * ' }` the first becomes NULL and the second `Mara`. An unknown id gives undefined.
 */
export function updateProfile(store: Store, id: string, changes: ProfileChanges): User | undefined {
  return store.get<User>(
    `UPDATE users SET
       full_name = nullif(trim(coalesce(?, full_name)), ''),
       display_name = nullif(trim(coalesce(?, display_name)), ''),
       voice_purpose = coalesce(?, voice_purpose),
       updated_at = now()
     WHERE id = ?
     RETURNING *`,
    changes.full_name ?? null,
    changes.display_name ?? null,
    changes.voice_purpose ?? null,
    id,
  )
}

export function setAvatarUrl(store: Store, id: string, url: string): void {
  store.run('UPDATE users SET avatar_url = ?, updated_at = now() WHERE id = ?', url, id)
}

export function setAiConsent(store: Store, id: string, decision: AiConsentDecision): void {
  store.run('UPDATE users SET ai_consent = ?, updated_at = now() WHERE id = ?', decision, id)
}

/**
 * The condition in the SQL makes the first report win, without reading the row beforehand.
 */
export function setInstallChannelOnce(store: Store, id: string, channel: string): void {
  store.run('UPDATE users SET install_channel = ? WHERE id = ? AND install_channel IS NULL', channel, id)
}

/** Everything the user owns goes with the row. */
export function deleteUser(store: Store, id: string): void {
  // Mail that is kept by address is not covered, so the account route deletes it first, while the
  // address is still known.
  store.run('DELETE FROM users WHERE id = ?', id)
}
