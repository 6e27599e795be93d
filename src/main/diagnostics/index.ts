import { inspect } from 'node:util'
import { createLogger } from '@main/log'
import { getShell, getUserDataDir } from '@main/shell'
import { type MemoryLogSources, startRecordingMemoryLog } from './memory-log'
import { logPageConsole } from './page-console'
import { createRecordingLog, type RecordingLog } from './recording-log'
import { startMainThreadWatchdog } from './watchdog'

const log = createLogger('Main')

/** Opens the log and connects all that writes to it. Call it before the first window is made. */
export function startDiagnostics(recording: Pick<MemoryLogSources, 'getRecording' | 'getOwner'>): void {
  const { app, windows } = getShell()
  const recordingLog = createRecordingLog(getUserDataDir())

  windows.on('created', ({ page }) => {
    if (page.hasBridge) logPageConsole(page, recordingLog)
  })
  app.on('browser-restarted', () =>
    recordingLog.write('error', '[Main] the browser process died and was started again'),
  )
  startRecordingMemoryLog({ ...recording, log: recordingLog, getProcesses: () => app.getProcessMetrics() })
  startMainThreadWatchdog({
    onBlock: (gap) => recordingLog.write('warning', `[MainThreadWatchdog] blocked for ${gap} ms`),
  })
  surviveStrayErrors(recordingLog)
}

/** Ending the process would end a running recording too, which is worse than any one failed task. */
function surviveStrayErrors(recordingLog: RecordingLog): void {
  // The terminal that started us may be long gone.
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {})
  process.on('uncaughtException', (error, origin) => {
    log.error(`${origin}:`, error)
    recordingLog.write('error', `[Main] ${origin}: ${inspect(error)}`)
  })
}
