/** What became of the cloud sync of a transcription that was made on this computer. */

import { desktop } from '@renderer/lib/desktop'
import { getT, type MessageKey } from '@renderer/lib/i18n'
import { errorMessage } from '@shared/errors'
import { NETWORK_UNREACHABLE, STAGING_READ_FAILED } from '@shared/failure-texts'
import { syncWords } from './words'

/**
 * `pending` also covers states that are neither failed nor synced, while `unknown` means that no
 * answer could be had. A null errorText is a failure without a recorded reason.
 */
export type CloudSyncOutcome =
  | { kind: 'local-only' | 'synced' | 'pending' | 'unknown' }
  | { kind: 'trashed' }
  | { kind: 'failed'; errorText: string | null }

interface SyncFailureExplanation {
  /** A sentence for people. */
  plain: string
  /**
   * `describeSyncFailure` compares this with 'UNKNOWN', so that value must stay reserved for texts
   * that nothing here recognises.
   */
  code: string
  retriesAutomatically: boolean
}

/**
 * The first match wins, so order matters: a text with both "fetch failed" and "HTTP_401" counts as
 * a network failure and is said to retry by itself. The patterns have no `g` flag, which would
 * make `test` remember its position between calls.
 */
const FAILURE_PATTERNS: { pattern: RegExp; key: MessageKey<typeof syncWords>; code: string; retries?: true }[] = [
  {
    pattern: /network|fetch failed|ECONN|ENOTFOUND|ETIMEDOUT/i,
    key: 'localToastWhyNetwork',
    code: NETWORK_UNREACHABLE,
    retries: true,
  },
  { pattern: /HTTP_401|NO_TOKEN|AUTH_/, key: 'localToastWhySignIn', code: 'AUTH' },
  { pattern: /HTTP_413|too.large/i, key: 'localToastWhyTooLarge', code: 'TOO_LARGE' },
  { pattern: new RegExp(`ENOENT|${STAGING_READ_FAILED}`), key: 'localToastWhyFileGone', code: 'FILE_MISSING' },
]

/** Never rejects: what cannot be read is `unknown`. */
export async function readCloudSyncOutcome(jobId: string, isOptedOut: boolean): Promise<CloudSyncOutcome> {
  // The caller already knows the answer, so the main process is not asked.
  if (isOptedOut) return { kind: 'local-only' }
  try {
    const reply = await desktop.offline.sync.getJobOutcome(jobId)
    // The order decides what is told: a trashed recording is reported as such even if its sync had
    // failed or was opted out.
    if (!reply.known) return { kind: 'unknown' }
    if (reply.isTrashed) return { kind: 'trashed' }
    if (reply.cloudSyncOptedOut) return { kind: 'local-only' }
    if (reply.state === 'failed') return { kind: 'failed', errorText: reply.errorText }
    return { kind: reply.state === 'synced' ? 'synced' : 'pending' }
  } catch (error) {
    console.warn('[completion-toast] could not read cloud sync outcome:', errorMessage(error))
    return { kind: 'unknown' }
  }
}

export function explainSyncFailure(errorText: string | null): SyncFailureExplanation {
  const { t } = getT(syncWords)
  // A null becomes an empty text, which falls through to the 'UNKNOWN' answer at the end.
  const text = errorText ?? ''
  const known = FAILURE_PATTERNS.find(({ pattern }) => pattern.test(text))
  if (known) return { plain: t(known.key), code: known.code, retriesAutomatically: known.retries ?? false }
  // Runs after the patterns, so 401 and 413 keep their own sentences. "HTTP_503" gives the status
  // 503 and the code "HTTP_503".
  const status = /HTTP_(\d{3})/.exec(text)?.[1]
  if (status) return { plain: t('localToastWhyHttp', { status }), code: `HTTP_${status}`, retriesAutomatically: false }
  return { plain: t('localToastWhyIncomplete'), code: 'UNKNOWN', retriesAutomatically: false }
}

/** What the service itself says, unless there is a plainer sentence for it. Its codes are not for people. */
export function describeSyncFailure(errorText: string): string {
  const { plain, code } = explainSyncFailure(errorText)
  // Strips leading codes, also several in a row: "UPLOAD_FAILED after 3 attempts: Disk is full"
  // becomes "Disk is full". A code has to be followed by a colon and a space to be removed.
  return code === 'UNKNOWN' ? errorText.replace(/^(?:[A-Z][A-Z0-9_]+(?: after \d+ attempts)?: )+/, '') : plain
}
