/*
 * Gives every failure of a save one code that pages understand, and builds the reply from it.
 */
import type { SaveMediaErrorCode, SaveMediaFailure } from '@bridge/namespaces/clip'
import { DownloadError } from '@main/cloud/download'
import { EMPTY_OUTPUT } from '@main/media/ffmpeg-to-file'
import { AppError, errorCode, errorMessage, isDiskFull } from '@shared/errors'
import { refusal } from '@shared/results'

export class SaveMediaError extends AppError {
  constructor(
    override readonly code: SaveMediaErrorCode,
    message: string,
  ) {
    super(code, message)
  }
}

export function toSaveMediaFailure(error: unknown, signal: AbortSignal): SaveMediaFailure {
  // The signal outranks the error: after an abort even a full disk is reported as `cancelled`,
  // though the message is still that of the error.
  return refusal(signal.aborted ? 'cancelled' : codeOf(error), errorMessage(error))
}

function codeOf(error: unknown): SaveMediaErrorCode {
  if (error instanceof SaveMediaError) return error.code
  if (errorCode(error) === EMPTY_OUTPUT) return 'bad_input'
  // A quit stops the programs that run.
  if (errorCode(error) === 'CANCELLED') return 'cancelled'
  // `DownloadError` comes last, so a download that filled the disk is `disk_full`, not
  // `download_failed`.
  if (isDiskFull(error) || errorCode(error) === 'disk_space') return 'disk_full'
  return error instanceof DownloadError ? 'download_failed' : 'failed'
}
