import { getT } from '@renderer/lib/i18n'
import { detectSupabaseAuth, recognise } from './classify'
import { extractMessage, statusOf } from './friendly'
import { inOwnLanguage } from './sentences'
import { errorWords } from './words'

/** Our words for what we know; else the sign-in service's own reason for a refusal; else `fallback`. */
export function authFailureMessage(error: unknown, fallback: string): string {
  const raw = extractMessage(error).trim()
  const status = statusOf(error)
  const isRefusal = status >= 400 && status < 500
  const key = isRefusal ? detectSupabaseAuth(raw) : recognise(`${status} ${raw}`, 'auth')
  if (key) return getT(errorWords).t(key)
  return isRefusal && raw ? inOwnLanguage(raw) : fallback
}
