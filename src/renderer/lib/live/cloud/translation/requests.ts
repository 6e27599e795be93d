/*
 * Sends a translation toggle for a session and turns every outcome, a broken connection included,
 * into a result that the caller can branch on.
 */
import { TRANSLATION_NOT_AVAILABLE, TRANSLATION_OFF, type TranslationToggleRequest } from '@shared/cloud/live'
import { isRecord } from '@shared/json'
import { postToSession } from '../relay/requests'
import type { TranslationNotice } from './state'

type TranslationToggleResult =
  { ok: true; on: boolean; target: string; reconnect: boolean } | { ok: false; notice: TranslationNotice }

/** Never rejects. */
export async function postCloudTranslationToggle(
  sessionId: string,
  request: TranslationToggleRequest,
): Promise<TranslationToggleResult> {
  const reply = await postToSession(sessionId, 'translation', request).catch(() => null)
  const body: unknown = await reply?.json().catch(() => null)
  const { success, on, target, reconnect, error } = isRecord(body) ? body : ({} as Record<string, unknown>)
  // All four must hold: a reply with `success` and `on` but no `target` ends as 'failed'. A
  // missing `reconnect` merely reads as false.
  if (reply?.ok && success === true && typeof on === 'boolean' && typeof target === 'string') {
    return { ok: true, on, target, reconnect: reconnect === true }
  }
  // The error is read whatever the HTTP status, since only the code in the body tells the notices
  // apart.
  if (error === TRANSLATION_OFF) return { ok: false, notice: 'off' }
  return { ok: false, notice: error === TRANSLATION_NOT_AVAILABLE ? 'not_available' : 'failed' }
}
