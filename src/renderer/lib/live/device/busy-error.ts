import { AppError } from '@shared/errors'
import type { CaptureStatus } from '../capture-state'

export const LOCAL_RECORDER_BUSY = 'LOCAL_RECORDER_BUSY'

/** The message is for the log. `localStartErrorReason` has the words for the person. */
export class OfflineRecorderBusyError extends AppError {
  override name = 'OfflineRecorderBusyError'

  constructor(readonly status: CaptureStatus) {
    super(
      LOCAL_RECORDER_BUSY,
      status === 'processing'
        ? 'The last recording on this computer is still being saved. Try again in a moment.'
        : `A recording on this computer is already ${status}.`,
    )
  }
}
