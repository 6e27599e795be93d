import { getT, SOURCE_LANGUAGE } from '@renderer/lib/i18n'
import { isRecord } from '@shared/json'
import { type ErrorContext, type ErrorKey, friendlyErrorKey, recognise } from './classify'
import { sentenceIn } from './sentences'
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

/**
 * The kind of failure alone, in the person's language. It is for what others say, such as the sign-in service; for all
 * else, `explainError` also shows the sentence that came with the failure.
 */
export function friendlyErrorMessage(error: unknown, context: ErrorContext = 'generic'): string {
  if (error instanceof QuorvelApiError) return error.userFacingMessage
  return friendlyErrorMessageIn(error, context, getT(errorWords).t)
}

/** For a place that has words of its own for any other failure. */
export function explainKnownError(error: unknown): string | null {
  const key = recognise(extractMessage(error), 'generic')
  return key && getT(errorWords).t(key)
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

/**
 * Why something failed, in the person's language: what our service or the main process says of it, else the kind of
 * failure.
 */
export function explainError(error: unknown, context?: ErrorContext): string {
  return (hasReply(error) ? sentenceIn(extractMessage(error)) : null) ?? friendlyErrorMessage(error, context)
}

/** For a place that also catches the page's own words, in any language: what is not known to be technical stays as it is. */
export function explainOrQuote(error: unknown, context?: ErrorContext): string {
  const text = extractMessage(error).trim()
  // A service says it in English.
  const isOfService = typeof error === 'string' || statusOf(error) > 0
  const isReadable = !isOfService || getT(errorWords).lang === SOURCE_LANGUAGE
  if (!hasReply(error) || !isReadable) return explainError(error, context)
  return sentenceIn(text) ?? explainKnownError(text) ?? text
}

/** Without one, the text is that of the browser or of our own client. Both can end in a full stop. */
function hasReply(error: unknown): boolean {
  return !(error instanceof DOMException || (isRecord(error) && error.status === 0))
}

export function statusOf(error: unknown): number {
  return isRecord(error) && typeof error.status === 'number' ? error.status : 0
}
