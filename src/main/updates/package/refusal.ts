import { AppError } from '@shared/errors'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'

/** No figures or names in these texts: whether an error is harmless is decided by what its text contains. */
const REASONS = {
  UPDATE_UNSIGNED: FAILURE_SENTENCES.updateUnsigned,
  UPDATE_WRONG_SYSTEM: FAILURE_SENTENCES.updateWrongSystem,
  UPDATE_TRUNCATED: FAILURE_SENTENCES.updateTruncated,
  UPDATE_DAMAGED: FAILURE_SENTENCES.updateDamaged,
  UPDATE_UNSAFE: FAILURE_SENTENCES.updateUnsafe,
}

export function refuseUpdate(code: keyof typeof REASONS, cause?: unknown): AppError {
  return new AppError(code, REASONS[code], { cause })
}
