import { createTranslator, SOURCE_LANGUAGE } from '@renderer/lib/i18n'
import type { ErrorContext } from './classify'
import { extractMessage, friendlyErrorMessage, friendlyErrorMessageIn, QuorvelApiError } from './friendly'
import { addBreadcrumb, captureMessage } from './reporting'
import { errorWords } from './words'

export function logFriendlyError(error: unknown, context: ErrorContext, site: string): void {
  console.error(`[${site}] ${context} error:`, extractMessage(error) || error)
  addBreadcrumb({ category: `error.${context}`, message: site, level: 'error', data: errorDetails(error) })
}

/** Returns the text to show. The report is in English, so that one failure reads the same from everywhere. */
export function captureFriendlyErrorEvent(
  error: unknown,
  context: ErrorContext,
  path: string,
  extras: Record<string, unknown> = {},
): string {
  console.error(`[${path}] ${context} error:`, extractMessage(error) || error)
  const extraTags = Object.entries(extras).flatMap(([name, value]) =>
    value === null || value === undefined ? [] : [[name, String(value)]],
  )
  captureMessage(friendlyErrorMessageIn(error, context, createTranslator(errorWords, SOURCE_LANGUAGE).t), {
    level: 'error',
    tags: { 'quorvel.path': path, 'quorvel.context': context, ...Object.fromEntries(extraTags) },
    extra: { ...errorDetails(error), raw: serializeError(error), ...extras },
  })
  return friendlyErrorMessage(error, context)
}

function errorDetails(error: unknown): Record<string, unknown> {
  const raw = extractMessage(error)
  return error instanceof QuorvelApiError ? { raw, errorCode: error.code, httpStatus: error.status } : { raw }
}

function serializeError(error: unknown): unknown {
  return error instanceof Error ? { name: error.name, message: error.message, stack: error.stack } : error
}
