import { randomUUID } from 'node:crypto'
import { randomToken } from '@cloud/http/tokens'
import type { Store } from '@cloud/store/store'
import type { LinkChange, ShareSuggestion, SharingRecipient } from '@shared/cloud/sharing'

interface Link {
  token: string
  enabled: boolean
  requireAuth: boolean
}

export function listRecipients(store: Store, transcriptId: string): SharingRecipient[] {
  return store
    .all<Omit<SharingRecipient, 'role'>>(
      `SELECT recipient.id, recipient.email, invited_at AS invitedAt,
              iif(users.confirmed_at IS NULL, 'invited', 'accepted') AS status
       FROM transcript_recipients AS recipient LEFT JOIN users ON users.email = recipient.email
       WHERE transcript_id = ? ORDER BY recipient.rowid`,
      transcriptId,
    )
    .map((recipient) => ({ ...recipient, role: 'viewer' }))
}

/** False when the address was invited before. */
export function addRecipient(store: Store, transcriptId: string, email: string): boolean {
  const sql =
    'INSERT OR IGNORE INTO transcript_recipients (id, transcript_id, email, invited_at) VALUES (?, ?, ?, now())'
  return store.run(sql, randomUUID(), transcriptId, email) > 0
}

export function removeRecipient(store: Store, transcriptId: string, id: string): boolean {
  return store.run('DELETE FROM transcript_recipients WHERE transcript_id = ? AND id = ?', transcriptId, id) > 0
}

export function removeRecipientByEmail(store: Store, transcriptId: string, email: string): boolean {
  return store.run('DELETE FROM transcript_recipients WHERE transcript_id = ? AND email = ?', transcriptId, email) > 0
}

export function findLink(store: Store, transcriptId: string): Link | undefined {
  return toLink(store.get('SELECT * FROM transcript_links WHERE transcript_id = ?', transcriptId))
}

/** The address stays the same when the link is switched off and on again. */
export function setLink(store: Store, transcriptId: string, { enabled, requireAuth }: LinkChange): Link {
  store.run(
    `INSERT INTO transcript_links (transcript_id, token, enabled, require_auth)
     VALUES (:transcriptId, :token, :enabled, :requireAuth)
     ON CONFLICT (transcript_id) DO UPDATE SET enabled = excluded.enabled, require_auth = excluded.require_auth`,
    { transcriptId, token: randomToken(), enabled: Number(enabled), requireAuth: Number(requireAuth) },
  )
  return findLink(store, transcriptId) as Link
}

/** The recording behind an enabled link, with its owner. */
export function findLinked(store: Store, token: string) {
  return store.get<{ transcriptId: string; ownerId: string; requireAuth: number }>(
    `SELECT transcript_id AS transcriptId, user_id AS ownerId, require_auth AS requireAuth
     FROM transcript_links
     JOIN transcripts ON transcripts.id = transcript_id
     JOIN work_sessions AS session ON session.id = transcripts.session_id
     WHERE token = ? AND enabled AND deleted_at IS NULL AND sync_scope NOT IN ('private', 'local')`,
    token,
  )
}

/** The people with whom the user has shared, the latest first. */
export function listShareSuggestions(store: Store, userId: string): ShareSuggestion[] {
  return store
    .all<{ email: string; name: string | null; photoUrl: string | null; lastSharedAt: string }>(
      `SELECT recipient.email, coalesce(display_name, full_name) AS name, avatar_url AS photoUrl,
              max(invited_at) AS lastSharedAt
       FROM transcript_recipients AS recipient
       JOIN transcripts ON transcripts.id = transcript_id
       JOIN work_sessions AS session ON session.id = transcripts.session_id
       LEFT JOIN users ON users.email = recipient.email
       WHERE user_id = ? GROUP BY recipient.email ORDER BY lastSharedAt DESC LIMIT 100`,
      userId,
    )
    .map(({ name, ...suggestion }) => ({ ...suggestion, ...(name && { name }) }))
}

function toLink(row: { token: string; enabled: number; require_auth: number } | undefined): Link | undefined {
  return row && { token: row.token, enabled: row.enabled === 1, requireAuth: row.require_auth === 1 }
}
