import { CANCELLED } from './failure-texts'

/** An error that callers tell apart by `code`, never by its text. The code survives the bridge. */
export class AppError extends Error {
  override name = 'AppError'

  constructor(
    readonly code: string,
    message: string,
    options?: ErrorOptions,
  ) {
    super(message, options)
  }
}

export function cancelledError(): AppError {
  return new AppError('CANCELLED', CANCELLED)
}

export function isCancelled(error: unknown): boolean {
  return errorCode(error) === 'CANCELLED'
}

export function errorMessage(error: unknown): string {
  return error instanceof Error ? error.message : String(error)
}

/** Also when the person's share of the disk is used up. */
export function isDiskFull(error: unknown): boolean {
  return ['ENOSPC', 'EDQUOT', 'SQLITE_FULL'].includes(errorCode(error) ?? '')
}

/** The `code` of one of our errors, of Node.js or of SQLite. */
export function errorCode(error: unknown): string | undefined {
  const code = (error as { code?: unknown } | null | undefined)?.code
  return typeof code === 'string' ? code : undefined
}
