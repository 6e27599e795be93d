import { getT } from '@renderer/lib/i18n'
import { isRecord } from '@shared/json'
import { type ErrorContext, type ErrorKey, friendlyErrorKey, recognise } from './classify'
import { errorWords } from './words'

/** A failure whose words for the person were chosen where it was raised. `message` is for the log. */
export class QuorvelApiError extends Error {
  override name = 'QuorvelApiError'

  constructor(
    message: string,
    readonly code: string,
    readonly status: number,
    readonly userFacingMessage: string,
  ) {
    super(message)
  }
}

/** One short text in the person's language for anything that was caught. No screen shows a raw error. */
export function friendlyErrorMessage(error: unknown, context: ErrorContext = 'generic'): string {
  if (error instanceof QuorvelApiError) return error.userFacingMessage
  return friendlyErrorMessageIn(error, context, getT(errorWords).t)
}

/** Falls back on the HTTP status when the text is not recognised. */
export function friendlyErrorMessageIn(
  error: unknown,
  context: ErrorContext,
  translate: (key: ErrorKey) => string,
): string {
  return translate(recognise(extractMessage(error), context) ?? friendlyErrorKey(String(statusOf(error)), context))
}

export function buildApiError({ status, serverMessage }: { status: number; serverMessage: string | null }) {
  const message = serverMessage ?? `HTTP ${status}`
  const shown = status === 401 ? getT(errorWords).t('signInExpired') : friendlyErrorMessage({ message, status })
  return new QuorvelApiError(message, `HTTP_${status}`, status, shown)
}

export function extractMessage(error: unknown): string {
  if (typeof error === 'string') return error
  return isRecord(error) && typeof error.message === 'string' ? error.message : ''
}

/** For the line under a plain title: the sentence that the failure brings for the person, else one in its place. */
export function explainError(error: unknown, context?: ErrorContext): string {
  const message = extractMessage(error)
  // The browser's own end in a full stop, too.
  return isSentence(message) && !(error instanceof DOMException) ? message : friendlyErrorMessage(error, context)
}

/** Some failures bring a sentence that was written for the person. */
export function isSentence(text: string): boolean {
  return /^[A-Z].*\.$/.test(text)
}

export function statusOf(error: unknown): number {
  return isRecord(error) && typeof error.status === 'number' ? error.status : 0
}
