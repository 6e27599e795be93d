/** Which engine the live session runs on, so that the person and the log can see a degraded one. Nothing here throws. */
import { getDatabase } from '@main/database/connection'
import { recordSystemEvent } from '@main/database/system-events'
import { changeSetting } from '@main/settings'
import { createLogger } from '@node/log'
import type { SettingValue } from '@shared/settings'

const log = createLogger('live-decode-mode')

export const MID_SESSION_DEGRADE_EVENT = 'live_whisper_decoder_degraded_mid_session'

type LiveDecodeMode = SettingValue<'whisper_live_decode_mode'>

interface MidSessionDecodeDegradeArgs {
  to: LiveDecodeMode
  reason: string
  consecutiveRespawns: number
  sessionRespawns: number
  lastExit: string
}

/**
 * Only the prefix counts, so `cold-cli-words` and `cold-cli-segments` are both degraded, and
 * `warm-server-words` is not.
 */
function isDegradedLiveDecodeMode(mode: LiveDecodeMode): boolean {
  return mode.startsWith('cold-')
}

/**
 * The log line comes first, so the mode is on record even when the setting can't be stored. Such a
 * failure ends as a warning, and the live session goes on.
 */
export function recordLiveDecodeMode(mode: LiveDecodeMode): void {
  log[isDegradedLiveDecodeMode(mode) ? 'warn' : 'info'](`live decode mode: ${mode}`)
  try {
    changeSetting('whisper_live_decode_mode', mode)
  } catch (error) {
    log.warn('the mode could not be stored:', error)
  }
}

/**
 * Stores the new mode too, so a caller needs no call of `recordLiveDecodeMode` beside it. The
 * setting and the event fail separately: when one can't be written, the other is still tried.
 */
export function recordMidSessionDegrade(payload: MidSessionDecodeDegradeArgs): void {
  recordLiveDecodeMode(payload.to)
  try {
    const event = { eventType: MID_SESSION_DEGRADE_EVENT, source: 'live_whisper', userId: null, payload }
    recordSystemEvent(getDatabase(), { ...event, severity: 'warning' })
  } catch (error) {
    log.warn('the switch could not be recorded:', error)
  }
}
