/** A silent recording leaves a trace on the computer that made it, also offline and with error reports off. */

import type { AudioHealthEvent } from '@bridge/namespaces/recorder'
import { getDatabase } from '@main/database/connection'
import { recordSystemEvent } from '@main/database/system-events'
import { getCurrentUserId } from '@main/session'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'

const log = createLogger('audio-health')

/**
 * Measured on the JSON text in string units, not bytes. The stored row can be somewhat longer, as
 * the cut text is wrapped in an object with the session id.
 */
export const MAX_PAYLOAD_CHARS = 4000

/**
 * A type that is absent here is refused before anything is stored, so a new kind of report must be
 * added to this list as well.
 */
const AUDIO_HEALTH_EVENT_TYPES = [
  'screen_recording_audio_track_ended',
  'screen_recording_aec3_latency_lost',
  'screen_recording_aec_fault',
  'screen_recording_audio_recovery_attempt',
  'screen_recording_system_audio_silent',
  'screen_recording_system_audio_restored',
  'screen_recording_mic_reopen_failed',
  'screen_recording_auto_screenshots_stopped',
  'aec3_fallback_to_nlms',
  'aec3_runtime_failed',
  'aec_speex_wasm_failed',
  'aec_speex_fallback_to_nlms',
]

/** Returns whether a row was written. */
export function recordAudioHealthEvent(event: AudioHealthEvent): boolean {
  const { eventType, severity } = event
  if (!AUDIO_HEALTH_EVENT_TYPES.includes(eventType)) {
    log.warn('refused unknown event type:', eventType)
    return false
  }
  const payload = storablePayload(event)
  // Logged before the insert, so the report is in the log even when the database cannot take it.
  log.warn(`${eventType} (${severity}): ${JSON.stringify(payload)}`)
  try {
    // Reading the user and opening the database happen inside the `try`, so an error from either
    // also ends as false and does not reach the caller.
    const userId = getCurrentUserId()
    recordSystemEvent(getDatabase(), { eventType, source: 'screen_recorder', severity, payload, userId })
    return true
  } catch (error) {
    log.warn('system_events insert failed:', errorMessage(error))
    return false
  }
}

function storablePayload({ sessionId, payload }: AudioHealthEvent): object {
  try {
    const whole = { sessionId, ...payload }
    const json = JSON.stringify(whole)
    // Text beyond the limit is kept as a cut string, because JSON that breaks off midway can no
    // longer be an object. A value that JSON cannot hold, such as a BigInt, throws above and
    // leaves only the session id and a marker.
    return json.length > MAX_PAYLOAD_CHARS ? { sessionId, truncated: json.slice(0, MAX_PAYLOAD_CHARS) } : whole
  } catch {
    return { sessionId, payloadError: 'unserialisable' }
  }
}
