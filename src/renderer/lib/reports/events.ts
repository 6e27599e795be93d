import { fetchWithAuthRaw } from '@renderer/lib/cloud/client'
import { apiPath } from '@renderer/lib/cloud/path'
import { isCrashReportingEnabledInRenderer } from '@renderer/lib/errors/reporting'

/** Events that describe a fault rather than use: they need the consent to error reports. */
const DIAGNOSTIC_CLIENT_EVENTS = new Set([
  'signin_callback_failed',
  'capture_no_audio',
  'capture_rate_low',
  'upload_resumed',
])

const ATTEMPTS = 2

let serviceTakesEvents = true

/** Never throws: an event that cannot be sent now is dropped. */
export async function postEvent(name: string, properties?: Record<string, unknown>): Promise<void> {
  if (!serviceTakesEvents) return
  if (DIAGNOSTIC_CLIENT_EVENTS.has(name) && !isCrashReportingEnabledInRenderer()) return

  for (let attempt = 1; attempt <= ATTEMPTS; attempt++) {
    const request = { method: 'POST', body: JSON.stringify({ name, properties }) }
    const reply = await fetchWithAuthRaw(apiPath`/events`, request).catch(() => null)
    if (reply?.status === 404) serviceTakesEvents = false
    if (reply && reply.status < 500) return
  }
}
