/** A page that calls for the wrong session is told each time, and reported once: it can be stuck in a loop. */
import { addBreadcrumb } from '@main/diagnostics/breadcrumbs'
import { createLogger } from '@node/log'
import { AppError } from '@shared/errors'
import type { RecorderErrorCode } from '@shared/recordings/screen-session'

const log = createLogger('ScreenRecordingManager')

/**
 * Holds the texts already reported. It lives as long as the module and is not emptied here, so a
 * repeat stays quiet until the next start.
 */
const reported = new Set<string>()

class RecorderSessionError extends AppError {
  override name = 'RecorderSessionError'

  constructor(
    override readonly code: RecorderErrorCode,
    operation: string,
    readonly sessionId: string | null,
  ) {
    // The message doubles as the key for reporting once, so it carries code, operation and
    // session: a change in one of them is reported anew.
    super(code, `${code}: ${operation} refused for session ${sessionId ?? '(none)'}`)
  }
}

/** Returns the error to throw. */
export function refuse(code: RecorderErrorCode, operation: string, sessionId: string | null): RecorderSessionError {
  const error = new RecorderSessionError(code, operation, sessionId)
  reportOnce(error.message, 'recorder_ipc_session_mismatch', { op: operation, code })
  return error
}

export function reportDroppedChunk(sessionId: string, activeId: string | null): void {
  // An empty id also reads as (none). The active id goes only into the data, so a stale session is
  // reported once whichever session is active.
  const text = `Dropped a chunk for session ${sessionId || '(none)'}`
  reportOnce(text, 'screen_chunk_dropped_session_mismatch', { sessionId, activeId })
}

function reportOnce(text: string, message: string, data: Record<string, unknown>): void {
  if (reported.has(text)) return
  reported.add(text)
  log.warn(text)
  addBreadcrumb({ category: 'screen-recording', level: 'warning', message, data })
}
