import { statfsSync, statSync } from 'node:fs'
import { dirname } from 'node:path'
import { AppError } from '@shared/errors'

/** For the write-ahead log of the fresh database. */
const RESERVE_BYTES = 16 * 1024 * 1024

export function freeBytesBeside(path: string): number {
  const { bavail, bsize } = statfsSync(dirname(path))
  return bavail * bsize
}

/** With its write-ahead log; 0 when it does not exist. */
export function databaseBytes(path: string): number {
  const sizeOf = (file: string) => statSync(file, { throwIfNoEntry: false })?.size ?? 0
  return sizeOf(path) + sizeOf(`${path}-wal`)
}

export function assertRoomToCopy(bytes: number, freeBytes: number): void {
  const neededBytes = Math.max(bytes, 0) + RESERVE_BYTES
  if (freeBytes >= neededBytes) return
  throw new AppError('ENOSPC', `The rebuild needs ${neededBytes} bytes of free disk space, and ${freeBytes} are free`)
}
