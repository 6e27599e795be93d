import { type Milliseconds, SECOND, type Seconds, toMilliseconds } from '@shared/time/durations'

/** Seconds of work per second of audio. */
const MAX_DECODE_RTF = 3
/** Whisper encodes 30 s however short the window is, which takes a large model on a processor many seconds. */
const DECODE_TIMEOUT_FLOOR_MS = 30 * SECOND
const DECODE_TIMEOUT_CEILING_MS = 60 * SECOND

/** How long a live window may take. `setting` is `local_decode_timeout_sec`; with 0 the limit is computed too. */
export function resolveDecodeTimeoutMs(windowSec: Seconds, setting?: string | null): Milliseconds {
  const chosenSec = Number(setting)
  if (Number.isFinite(chosenSec) && chosenSec > 0) return toMilliseconds(chosenSec)
  const windowMs = Number.isFinite(windowSec) ? toMilliseconds(Math.max(0, windowSec)) : 0
  const ceiling = Math.max(DECODE_TIMEOUT_CEILING_MS, Math.round(windowMs * 1.5))
  return Math.min(ceiling, Math.max(DECODE_TIMEOUT_FLOOR_MS, windowMs * MAX_DECODE_RTF))
}
