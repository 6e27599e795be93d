import { createTranslator, SOURCE_LANGUAGE } from '@renderer/lib/i18n'
import type { ErrorContext } from './classify'
import { extractMessage, friendlyErrorMessage, friendlyErrorMessageIn, QuorvelApiError } from './friendly'
import { addBreadcrumb } from './reporting'
import { errorWords } from './words'

export function logFriendlyError(error: unknown, context: ErrorContext, site: string): void {
  console.error(`[${site}] ${context} error:`, extractMessage(error) || error)
  addBreadcrumb({ category: `error.${context}`, message: site, level: 'error', data: factsOf(error) })
}

/** Answers the text to show. The report is in English, so that one failure reads the same from everywhere. */
export function captureFriendlyErrorEvent(
  error: unknown,
  context: ErrorContext,
  path: string,
  extras: Record<string, unknown> = {},
): string {
  console.error(`[${path}] ${context} error:`, extractMessage(error) || error)
  addBreadcrumb({
    category: `error.${context}`,
    message: friendlyErrorMessageIn(error, context, createTranslator(errorWords, SOURCE_LANGUAGE).t),
    level: 'error',
    data: { 'quorvel.path': path, 'quorvel.context': context, ...factsOf(error), ...extras },
  })
  return friendlyErrorMessage(error, context)
}

function factsOf(error: unknown): Record<string, unknown> {
  const raw = extractMessage(error)
  return error instanceof QuorvelApiError ? { raw, errorCode: error.code, httpStatus: error.status } : { raw }
}
