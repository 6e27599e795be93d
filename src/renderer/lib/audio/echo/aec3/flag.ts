import { fetchWithAuthRaw, withReadLimit } from '@renderer/lib/cloud/client'
import { apiPath } from '@renderer/lib/cloud/path'
import { isRecord } from '@shared/json'
import { MINUTE } from '@shared/time/durations'

const DESKTOP_AEC_MODE_SETTING = 'desktop_aec_mode'
export const FLAG_TTL_MS = 10 * MINUTE
/** A recording waits for this. */
const FLAG_TIMEOUT_MS = 1500

let cached: { isOn: boolean; readAt: number } | undefined

/** Whether the service gives this account AEC3. Never rejects: without a reply the last one holds. */
export async function isAec3Enabled(now = Date.now()): Promise<boolean> {
  if (cached && now - cached.readAt < FLAG_TTL_MS) return cached.isOn
  try {
    cached = { isOn: await withReadLimit(readFlag, FLAG_TIMEOUT_MS, 'The request timed out.'), readAt: now }
  } catch {
    // Offline, signed out or too slow.
  }
  return cached?.isOn ?? false
}

async function readFlag(signal: AbortSignal): Promise<boolean> {
  const reply = await fetchWithAuthRaw(apiPath`/settings/public/${DESKTOP_AEC_MODE_SETTING}`, { signal })
  return reply.ok && parseAec3Flag(await reply.json().catch(() => null))
}

function parseAec3Flag(body: unknown): boolean {
  return isRecord(body) && body.value === true
}
