/**
 * Finds what to call the account's owner: the first usable name of profile and account, or else
 * the part of the email address before the @. Names that contain an @ or match the placeholder are
 * passed over.
 */
const MAX_NAME_LENGTH = 80
/** What an account is called that was never given a name. */
const PLACEHOLDER_NAME = /^quorvel(\.[a-z]+)? user$/i

interface OwnerProfile {
  full_name?: string | null
  display_name?: string | null
  email?: string | null
}

interface OwnerAccount {
  email?: string | null
  user_metadata?: { full_name?: unknown; name?: unknown } | null
}

export function ownerDisplayName(profile?: OwnerProfile | null, user?: OwnerAccount | null): string | null {
  const name = [profile?.full_name, profile?.display_name, user?.user_metadata?.full_name, user?.user_metadata?.name]
    .map((candidate) => (typeof candidate === 'string' ? candidate.replace(/\s+/g, ' ').trim() : ''))
    .find((candidate) => candidate && !candidate.includes('@') && !PLACEHOLDER_NAME.test(candidate))
  const mailbox = (profile?.email || user?.email)?.split('@')[0]?.trim()
  // `||` turns an empty mailbox into null.
  return (name ?? mailbox)?.slice(0, MAX_NAME_LENGTH) || null
}
