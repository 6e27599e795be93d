/** Every fall-back of echo cancellation leaves a log line, a breadcrumb and a system event. */

import { desktop } from '@renderer/lib/desktop'
import { errorMessage } from '@shared/errors'

export type LeaveBreadcrumb = (
  message: string,
  data?: Record<string, unknown>,
  level?: 'info' | 'warning' | 'error',
) => void

type AecEventType =
  'aec3_fallback_to_nlms' | 'aec3_runtime_failed' | 'aec_speex_fallback_to_nlms' | 'aec_speex_wasm_failed'

function reportAecSystemEvent(eventType: AecEventType, payload: Record<string, unknown>): void {
  desktop.recorder
    .reportAudioHealthEvent({ sessionId: null, eventType, severity: 'warning', payload })
    .catch((error) => console.warn('[AEC] system event not recorded:', error))
}

export function reportAec3StartFallback(error: unknown, enableKey: string, breadcrumb: LeaveBreadcrumb): void {
  console.warn('[AEC] WebRTC AEC3 could not start; using NLMS + DTD for this recording:', error)
  const payload = { enableKey, ...describeError(error) }
  breadcrumb('aec3_fallback_to_nlms', payload, 'warning')
  reportAecSystemEvent('aec3_fallback_to_nlms', payload)
}

export function reportSpeexFallback(
  reason: string,
  error: unknown,
  enableKey: string,
  breadcrumb: LeaveBreadcrumb,
): void {
  console.warn(`[AEC] Speex MDF unavailable (${reason}); using NLMS + DTD for this recording:`, error)
  const payload = { reason, enableKey, ...describeError(error) }
  breadcrumb('aec_speex_fallback_to_nlms', payload, 'warning')
  reportAecSystemEvent('aec_speex_fallback_to_nlms', payload)
}

export function reportMdfWasmFailure(reason: string, error: unknown, breadcrumb: LeaveBreadcrumb): void {
  console.warn(`[AEC] Speex MDF WASM failed (${reason}); the worklet passes the mic through for this recording:`, error)
  const payload = { reason, ...(error ? describeError(error) : { errorName: null, errorMessage: null }) }
  breadcrumb('aec_mdf_wasm_load_failed', payload, 'warning')
  reportAecSystemEvent('aec_speex_wasm_failed', payload)
}

export function reportAec3Runtime(message: string, breadcrumb: LeaveBreadcrumb): void {
  console.warn(`[AEC3] engine failed (${message}); the mic passes through without echo cancellation`)
  breadcrumb('aec3_runtime_failed', { message }, 'warning')
  reportAecSystemEvent('aec3_runtime_failed', { message })
}

export function describeError(error: unknown) {
  return { errorName: error instanceof Error ? error.name : 'unknown', errorMessage: errorMessage(error) }
}
