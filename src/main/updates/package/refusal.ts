import { AppError } from '@shared/errors'

/** No figures or names in these texts: whether an error is harmless is decided by what its text contains. */
const REASONS = {
  UPDATE_UNSIGNED: 'The update is not signed by Quorvel, so it was not installed.',
  UPDATE_OLDER: 'The update is older than this version, so it was not installed.',
  UPDATE_WRONG_SYSTEM: 'The update is made for another kind of computer, so it was not installed.',
  UPDATE_TRUNCATED: 'The update did not arrive whole, so it was not installed.',
  UPDATE_DAMAGED: 'The update is damaged, so it was not installed.',
  UPDATE_UNSAFE: 'The update would write outside its own folder, so it was not installed.',
}

export function refuseUpdate(code: keyof typeof REASONS, cause?: unknown): AppError {
  return new AppError(code, REASONS[code], { cause })
}
