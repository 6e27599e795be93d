import { CloudError } from '@main/cloud/client'
import { isUnreachable } from '@main/cloud/cloud-pass'
import { SOUND_NOT_FOUND } from '@shared/cloud/local-recordings'
import { errorCode, errorMessage } from '@shared/errors'
import { STAGING_READ_FAILED } from '@shared/failure-texts'
import { MayNotLeave } from './requests'

/** What no repeat can change. A refused token, a time-out and too many requests pass. */
const FINAL_STATUSES = [400, 403, 404, 409, 413, 422]
/**
 * Of a refusal that passes: another request of this recording is still being worked on, or the account has not heard yet
 * that the person has raised its level.
 */
const PASSING_REFUSALS: unknown[] = ['FINALIZE_RACE_IN_PROGRESS', SOUND_NOT_FOUND, 'PRIVATE']

type FailureKind =
  /** The recording may not leave any more. */
  | 'withheld'
  /** The token is refused, and the owner's next one may not be. */
  | 'signed-out'
  | 'unreachable'
  | 'final'
  | 'transient'

export function classifyFailure(error: unknown): FailureKind {
  if (error instanceof MayNotLeave) return 'withheld'
  if (isUnreachable(error)) return 'unreachable'
  if (errorCode(error) === STAGING_READ_FAILED) return 'final'
  if (!(error instanceof CloudError)) return 'transient'
  if (error.status === 401) return 'signed-out'
  return FINAL_STATUSES.includes(error.status) && !PASSING_REFUSALS.includes(error.code) ? 'final' : 'transient'
}

/** As it is stored with the row. */
export function failureText(error: unknown): string {
  const code = errorCode(error)
  return code ? `${code}: ${errorMessage(error)}` : errorMessage(error)
}

export function statusOf(error: unknown): number | undefined {
  return error instanceof CloudError && error.status > 0 ? error.status : undefined
}
