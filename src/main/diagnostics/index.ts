import { inspect } from 'node:util'
import { combineStops, type Service } from '@main/lifecycle'
import { getShell, getUserDataDir } from '@main/shell'
import { createLogger } from '@node/log'
import { logGpuDiagnostics } from './gpu'
import { type MemoryLogSources, startRecordingMemoryLog } from './memory-log'
import { logPageConsole } from './page-console'
import { createRecordingLog, type RecordingLog } from './recording-log'
import { serveDiagnostics } from './serve'
import { startMainThreadWatchdog } from './watchdog'

const log = createLogger('Main')

interface DiagnosticsNeeds extends Pick<MemoryLogSources, 'getRecording' | 'getOwner'> {
  hardwareAcceleration: boolean
  onConsentChanged(): void
}

/** Opens the recording log and connects all that writes to it. Call it before the first page is opened. */
export function startDiagnostics({ hardwareAcceleration, onConsentChanged, ...recording }: DiagnosticsNeeds): Service {
  const { app, windows } = getShell()
  const recordingLog = createRecordingLog(getUserDataDir())
  serveDiagnostics(onConsentChanged)
  surviveStrayErrors(recordingLog)

  const stopWriters = combineStops(
    windows.on('created', ({ page }) => {
      if (page.hasBridge) logPageConsole(page, recordingLog)
    }),
    app.on('browser-restarted', () =>
      recordingLog.write('error', '[Main] the browser process died and was started again'),
    ),
    startRecordingMemoryLog({ ...recording, log: recordingLog, getProcesses: () => app.getProcessMetrics() }),
    startMainThreadWatchdog({
      onBlock: (gap) => recordingLog.write('warning', `[MainThreadWatchdog] blocked for ${gap} ms`),
    }),
  )
  return {
    afterStartUp: () => logGpuDiagnostics(hardwareAcceleration),
    stop() {
      stopWriters()
      return recordingLog.flush()
    },
  }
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
