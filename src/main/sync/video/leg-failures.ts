/** How a pass over a screen video can end early. */
import { AppError } from '@shared/errors'

/** No repeat can help. */
export class LegTerminal extends Error {}

/** The recording in the cloud takes no video any more. One that is in the Trash there may come back. */
export class LegGone extends LegTerminal {
  constructor(
    readonly code: 'withheld' | 'trashed',
    message: string,
  ) {
    super(message)
  }
}

/** Counts as an attempt, and is tried again. */
export class LegRetry extends Error {}

/** Says nothing about the video, and is tried again. */
export class LegWait extends Error {}

/** The person decides how it goes on. */
export class LegCoded extends AppError {
  constructor(
    override readonly code: 'cancelled' | 'compress_failed',
    message: string,
  ) {
    super(code, message)
  }
}
