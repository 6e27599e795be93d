import type { CloudImproveCode } from '@bridge/namespaces/offline/cloud-improve'
import { AppError } from '@shared/errors'

/** Ends a run, with the reason that the person is shown. */
export class ImproveStop extends AppError {
  constructor(
    override readonly code: CloudImproveCode,
    message: string,
  ) {
    super(code, message)
  }
}
