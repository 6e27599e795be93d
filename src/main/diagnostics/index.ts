import { inspect } from 'node:util'
import { getShell, getUserDataDir } from '@main/shell'
import { type MemoryLogSources, startRecordingMemoryLog } from './memory-log'
import { logPageConsole } from './page-console'
import { createRecordingLog, type RecordingLog } from './recording-log'
import { startMainThreadWatchdog } from './watchdog'

/** Opens the log and connects all that writes to it. Call it before the first window is made. */
export function startDiagnostics(recording: Pick<MemoryLogSources, 'getRecording' | 'getOwner'>): void {
  const { app, windows } = getShell()
  const log = createRecordingLog(getUserDataDir())

  windows.on('created', ({ page }) => {
    if (page.hasBridge) logPageConsole(page, log)
  })
  app.on('browser-restarted', () => log.write('error', '[Main] the browser process died and was started again'))
  startRecordingMemoryLog({ ...recording, log, getProcesses: () => app.getProcessMetrics() })
  startMainThreadWatchdog({ onBlock: (gap) => log.write('warning', `[MainThreadWatchdog] blocked for ${gap} ms`) })
  surviveStrayErrors(log)
}

/** Ending the process would end a running recording too, which is worse than any one failed task. */
function surviveStrayErrors(log: RecordingLog): void {
  // The terminal that started us may be long gone.
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {})
  process.on('uncaughtException', (error, origin) => {
    console.error(`[Main] ${origin}:`, error)
    log.write('error', `[Main] ${origin}: ${inspect(error)}`)
  })
}
