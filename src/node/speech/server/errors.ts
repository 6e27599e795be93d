/*
 * Gives each way a warm server can fail its own class and code, so that a caller can tell a failed
 * start, a used-up respawn budget and a decode that ran out of time apart.
 */
import { AppError } from '@shared/errors'
import type { Milliseconds, Seconds } from '@shared/time/durations'

export class WarmServerStartError extends AppError {
  override name = 'WarmServerStartError'

  constructor(message: string, options?: ErrorOptions) {
    super('WARM_SERVER_START_FAILED', message, options)
  }
}

/** Final: this server decodes nothing any more. */
export class WarmServerRespawnBudgetExhaustedError extends AppError {
  override name = 'WarmServerRespawnBudgetExhaustedError'

  constructor(
    readonly consecutiveRespawns: number,
    readonly sessionRespawns: number,
    readonly lastExit: string,
  ) {
    // The text counts respawns since the last success; `sessionRespawns` is only a field.
    super(
      'WARM_SERVER_EXHAUSTED',
      `whisper-server is no longer running (${lastExit}) and was respawned ${consecutiveRespawns} time(s) without a single successful decode since the last good one`,
    )
  }
}

export class WarmServerDecodeTimeoutError extends AppError {
  override name = 'WarmServerDecodeTimeoutError'

  constructor(
    readonly kind: 'stalled',
    readonly timeoutMs: Milliseconds,
    readonly windowSec: Seconds,
  ) {
    // For 50 ms and a 2 s window: "no answer within 50 ms for 2.0 s of audio".
    super('TIMEOUT', `whisper-server ${kind}: no answer within ${timeoutMs} ms for ${windowSec.toFixed(1)} s of audio`)
  }
}
