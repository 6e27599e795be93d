import { DownloadError } from '@main/cloud/download'
import { AppError, errorCode, errorMessage, isDiskFull } from '@shared/errors'

const HEADROOM = 1.2
const SECOND_WINDOW = 'Another Quorvel window may be downloading this model -- close other windows and retry.'

/** The check is skipped when the free space is unknown. */
export function assertDiskSpace(neededBytes: number, freeBytes: number | null): void {
  if (freeBytes === null || freeBytes >= neededBytes * HEADROOM) return
  const figures = `need ${sizeText(neededBytes)} + 20% headroom, have ${sizeText(freeBytes)}`
  throw new AppError('disk_space', `There is insufficient disk space (${figures}). Free some space, then try again.`)
}

/** Gives any error of a download a stable code and a sentence with the way out. */
export function toDownloadFailure(error: unknown): AppError {
  const code = errorCode(error) ?? ''
  const message = errorMessage(error)
  if (code === 'file_locked') return new AppError(code, `${message} ${SECOND_WINDOW}`)
  if (code === 'http_error') return new AppError(code, `The server refused (${message}). Try again later.`)
  if (error instanceof AppError) return error
  if (isDiskFull(error)) {
    return new AppError('disk_space', 'The disk is full. Free some space, then try again.', { cause: error })
  }
  if (/^E[A-Z]+$/.test(code)) {
    const advice = 'Check that the models folder can be written to, then try again.'
    return new AppError('write_failed', `The model could not be saved (${message}). ${advice}`, { cause: error })
  }
  return new AppError('unknown', message, { cause: error })
}

/** Such a failure says nothing about the bytes that are on the disk. 416 does: the host has no such range. */
export function isHostUnreachable(error: unknown): boolean {
  if (!(error instanceof DownloadError)) return false
  return ['network', 'stalled', 'web_page', 'http_error'].includes(error.code) && error.status !== 416
}

function sizeText(bytes: number): string {
  return bytes >= 1e9 ? `${(bytes / 1e9).toFixed(1)} GB` : `${(bytes / 1e6).toFixed(1)} MB`
}
