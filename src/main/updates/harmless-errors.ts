import { errorCode, errorMessage } from '@shared/errors'

const SIGNS = [
  'net::err',
  '404',
  'no published versions',
  'enotfound',
  'econnrefused',
  'enoent',
  'cannot find latest',
  'latest.yml',
  'httperror: 403',
]

/** Being offline, or a feed without a release, is no failure to show: it means that there is no update. */
export function isUpdateCheckNotAvailableError(error: unknown): boolean {
  const message = errorMessage(error).toLowerCase()
  return errorCode(error) === 'UPDATE_FEED_UNAVAILABLE' || SIGNS.some((sign) => message.includes(sign))
}
