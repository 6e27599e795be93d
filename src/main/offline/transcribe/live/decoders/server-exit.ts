/** The record of a `whisper-server` that died or hung in the middle of a session. */
import { homedir } from 'node:os'
import { requestCloud } from '@main/cloud/client'
import { getDatabase } from '@main/database/connection'
import { recordSystemEvent } from '@main/database/system-events'
import { addBreadcrumb } from '@main/diagnostics/breadcrumbs'
import { isCrashReportingEnabled } from '@main/diagnostics/consent'
import { redactSecrets } from '@main/diagnostics/redact'
import { createLogger } from '@node/log'
import type { WhisperServerExitInfo } from '@node/speech/server/supervisor'
import type { ClientEvent } from '@shared/cloud/events'
import { errorMessage } from '@shared/errors'
import type { LiveDecoderNeeds } from './needs'

const log = createLogger('whisper-server-exit')

const EVENT_NAME = 'whisper_server_exit'
/**
 * How many characters are kept from the end of stderr, where the last words before the exit stand.
 */
const MAX_STRING = 500
const MAX_STDOUT_TAIL = 120

/** Never throws. The cloud service gets a copy only when the person allows error reports. */
export function reportWhisperServerExit(info: WhisperServerExitInfo, llm: LiveDecoderNeeds['llm']): void {
  const { kind, exitCode, signal, sessionRespawns, consecutiveRespawns, windowSec } = info
  // A hung server is told apart from a dead one by its message alone; the data has the same fields
  // for both.
  addBreadcrumb({
    category: 'live_whisper',
    level: 'error',
    message: kind === 'wedged' ? 'warm_whisper_server_inference_timeout' : 'warm_whisper_server_died',
    data: { code: exitCode, signal, respawnCount: sessionRespawns, consecutiveRespawns, windowSec },
  })
  // Built once, so the local record and the cloud copy hold the same values. This line stands
  // outside the `try`, which is why `describeLlmState` catches its own errors.
  const properties = buildExitProperties(info, describeLlmState(llm))
  try {
    recordSystemEvent(getDatabase(), {
      eventType: EVENT_NAME,
      source: 'warm_whisper_server',
      severity: 'warning',
      payload: properties,
      userId: null,
    })
  } catch (error) {
    log.warn('local system_events insert failed:', errorMessage(error))
  }
  // The local record above is written whatever the person chose; the choice governs only the copy
  // that is sent.
  if (!isCrashReportingEnabled()) return
  const body: ClientEvent = { name: EVENT_NAME, properties }
  // Not awaited, so the exit handler doesn't wait for the network. The `catch` keeps a failed
  // request from becoming an unhandled rejection.
  requestCloud('/api/v1/protected/events', { method: 'POST', body }).catch((error: unknown) =>
    log.info(`not sent to the cloud service: ${errorMessage(error)}`),
  )
}

/**
 * Makes a flat record of strings and numbers. A missing exit code becomes -1, and `window_sec` is
 * left out when unknown, or else rounded to a tenth: 12.34 gives 12.3. The tails are scrubbed
 * before they are cut, because a cut through a quoted path would hide the rest of it from the
 * pattern.
 */
function buildExitProperties(info: WhisperServerExitInfo, llmState: string): Record<string, string | number> {
  return {
    kind: info.kind,
    exit_code: info.exitCode ?? -1,
    signal: info.signal ?? 'none',
    uptime_sec: Math.round(info.uptimeSec),
    requests_served: info.requestsServed,
    session_respawns: info.sessionRespawns,
    consecutive_respawns: info.consecutiveRespawns,
    backend: info.backend,
    llm_state: llmState,
    stderr_tail: scrubTail(info.stderrTail).slice(-MAX_STRING),
    stdout_tail: scrubTail(info.stdoutTail).slice(-MAX_STDOUT_TAIL),
    ...(info.windowSec !== undefined && { window_sec: Math.round(info.windowSec * 10) / 10 }),
  }
}

/** Takes out paths, which name the person. The server quotes them, and prints no transcript. */
function scrubTail(tail: string): string {
  // Quoted text with a slash or backslash in it is replaced whole: `'/data/a.bin'` becomes
  // `'[path]'`, while `'abc'` stays. A match can't run over a line break, so a stray apostrophe
  // does not swallow the lines after it. The home folder is then shortened wherever else it
  // appears.
  const withoutPaths = tail.replace(/'[^'\n]*[\\/][^'\n]*'/g, "'[path]'").replaceAll(homedir(), '~')
  return redactSecrets(withoutPaths).replace(/\s+/g, ' ').trim()
}

/**
 * Gives `loading`, `none`, `unknown` or a pair such as `running_gpu` or `loaded_cpu`. Loading is
 * asked first, since a model on its way may have no worker yet and would pass for `none`. Without
 * a service the answer is `none` too.
 */
function describeLlmState({ slot }: LiveDecoderNeeds['llm']): string {
  try {
    const service = slot.peekGlobalOfflineLLMService()
    if (service?.isLoadInFlight()) return 'loading'
    if (!service?.hasLoadedWorker()) return 'none'
    return `${service.isActive() ? 'running' : 'loaded'}_${service.isRoutedToCpuForLiveRecording() ? 'cpu' : 'gpu'}`
  } catch {
    return 'unknown'
  }
}
