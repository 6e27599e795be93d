import { AppError } from '@shared/errors'

export type DownloadFailureCode =
  | 'unsafe_address'
  | 'too_many_redirects'
  | 'http_error'
  /** The host could not be reached, or the connection kept breaking. */
  | 'network'
  | 'stalled'
  | 'web_page'
  | 'file_locked'
  | 'disk_space'
  | 'write_failed'
  | 'size_mismatch'
  | 'sha256_mismatch'

interface Details extends ErrorOptions {
  status?: number
  explanation?: string
  isCutShort?: boolean
}

/** The message can be shown as it stands. A cancel is no failure: it is an `AppError` with the code `CANCELLED`. */
export class DownloadError extends AppError {
  override name = 'DownloadError'
  declare readonly code: DownloadFailureCode
  /** Of an `http_error`. */
  readonly status?: number
  /** The sentence with which our own service explained an `http_error`. */
  readonly explanation?: string
  /** Of a `size_mismatch`: the file has too few bytes, not too many. */
  readonly isCutShort?: boolean

  constructor(
    code: DownloadFailureCode,
    message: string,
    { status, explanation, isCutShort, ...options }: Details = {},
  ) {
    super(code, message, options)
    this.status = status
    this.explanation = explanation
    this.isCutShort = isCutShort
  }
}
