import { errorCode } from '@shared/errors'

export function isCorruptDatabaseError(error: unknown): boolean {
  const code = errorCode(error)
  if (code?.startsWith('SQLITE_CORRUPT') || code === 'SQLITE_NOTADB') return true
  return error instanceof Error && /database disk image is malformed|file is not a database/i.test(error.message)
}

/** A failure of the disk that is written to. It says nothing about the damaged file, so another attempt can succeed. */
export function isWriteFailure(error: unknown): boolean {
  return /^(ENOSPC|EDQUOT|SQLITE_FULL|SQLITE_IOERR_(WRITE|FSYNC|SHMSIZE|TRUNCATE))$/.test(errorCode(error) ?? '')
}
