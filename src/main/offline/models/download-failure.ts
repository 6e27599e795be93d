import { DownloadError } from '@main/cloud/download'
import { AppError, errorCode, errorMessage, isDiskFull } from '@shared/errors'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { fillMainString } from '@shared/main-strings'

const HEADROOM = 1.2
const SECOND_WINDOW = 'Another Quorvel window may be downloading this model -- close other windows and retry.'

/** The check is skipped when the free space is unknown. */
export function assertDiskSpace(neededBytes: number, freeBytes: number | null): void {
  if (freeBytes === null || freeBytes >= neededBytes * HEADROOM) return
  const sizes = { needed: sizeText(neededBytes), free: sizeText(freeBytes) }
  throw new AppError('disk_space', fillMainString(FAILURE_SENTENCES.downloadNeedsRoom, sizes))
}

/** Gives any error of a download a stable code and a sentence with the way out. */
export function toDownloadFailure(error: unknown): AppError {
  const code = errorCode(error) ?? ''
  const message = errorMessage(error)
  if (code === 'file_locked') return new AppError(code, `${message} ${SECOND_WINDOW}`)
  if (code === 'http_error') {
    return new AppError(code, fillMainString(FAILURE_SENTENCES.downloadRefused, { reason: message }))
  }
  if (error instanceof AppError) return error
  if (isDiskFull(error)) {
    return new AppError('disk_space', FAILURE_SENTENCES.downloadNoRoom, { cause: error })
  }
  if (/^E[A-Z]+$/.test(code)) {
    const sentence = fillMainString(FAILURE_SENTENCES.downloadNotWritten, { reason: message })
    return new AppError('write_failed', sentence, { cause: error })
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
