/*
 * Takes the two ids out of a finalize reply, or throws an error that carries the status, the body
 * and the names of the absent fields.
 */
import type { FinalizeResult } from '@shared/cloud/finalize'
import { AppError } from '@shared/errors'

/** The service reported success without naming the recording, which is therefore not known to be saved. */
class FinalizeIncompleteError extends AppError {
  override name = 'FinalizeIncompleteError'

  constructor(
    readonly httpStatus: number,
    readonly responseBody: Record<string, unknown> | null,
    readonly missingFields: (keyof FinalizeResult)[],
  ) {
    super('FINALIZE_INCOMPLETE', `Finalize response missing required fields: ${missingFields.join(', ')}`)
  }
}

export function validateFinalizeResponse(body: Record<string, unknown> | null, httpStatus: number): FinalizeResult {
  // Blank and non-string values count as absent: { transcriptId: ' t1 ', mediaId: 7 } gives 't1'
  // and '', so only mediaId is reported.
  const trimmed = (value: unknown) => (typeof value === 'string' ? value.trim() : '')
  const ids = { transcriptId: trimmed(body?.transcriptId), mediaId: trimmed(body?.mediaId) }
  const missing = (['transcriptId', 'mediaId'] as const).filter((field) => !ids[field])
  if (missing.length > 0) throw new FinalizeIncompleteError(httpStatus, body, missing)
  return ids
}
