/*
 * Brings what pages, processes and timers report together in one recording log, and answers the
 * pages' calls about crash-report consent and memory. startDiagnostics sets up the log, the
 * handlers and the writers, and returns a service. That service logs the graphics details after
 * start-up, and when stopped it ends the writers before it flushes the log.
 */
import { setTimeout as delay } from 'node:timers/promises'
import { inspect } from 'node:util'
import { diagnostics } from '@bridge/namespaces/diagnostics'
import { combineStops, type Service } from '@main/lifecycle'
import { serve } from '@main/serve'
import { getShell, getUserDataDir } from '@main/shell'
import { createLogger } from '@node/log'
import { SECOND } from '@shared/time/durations'
import type { ShellPage } from '@shell/api'
import * as z from 'zod'
import { isCrashReportingEnabled, setCrashReportingEnabled } from './consent'
import { type MemoryLogSources, startRecordingMemoryLog } from './memory-log'
import { createRecordingLog, type RecordingLog } from './recording-log'
import { startMainThreadWatchdog } from './watchdog'

const log = createLogger('Main')

/**
 * The two picked functions go on to the memory log as they are; the rest is used here.
 */
interface DiagnosticsNeeds extends Pick<MemoryLogSources, 'getRecording' | 'getOwner'> {
  hardwareAcceleration: boolean
  onConsentChanged(): void
}

const gpuLog = createLogger('GPU-DIAG')

const GPU_INFO_TIMEOUT_MS = 15 * SECOND

const pageLog = createLogger('renderer')

/**
 * Neither pattern may get the g flag: test() would then start where the last match ended and miss
 * lines.
 */
const RECORDING_TAG = /\[(?:Recording|AEC|SystemAudio|ScreenRecorder|SmartPause)\]/
const SCREEN_RECORDER_LINE = /\[ScreenRecorder\]|canvas-diag|canvas pipeline/

/** Opens the recording log and connects all that writes to it. Call it before the first page is opened. */
export function startDiagnostics({ hardwareAcceleration, onConsentChanged, ...recording }: DiagnosticsNeeds): Service {
  const { app, windows } = getShell()
  const recordingLog = createRecordingLog(getUserDataDir())
  serveDiagnostics(onConsentChanged)
  // Not among the writers below, so it stays in force after stop, when late errors can still
  // occur.
  surviveStrayErrors(recordingLog)

  const stopWriters = combineStops(
    windows.on('created', ({ page }) => {
      // A page without a bridge is not listened to at all, so its crash is not logged here either.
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
      // Writers first, so that none of them adds a line after the flush.
      stopWriters()
      return recordingLog.flush()
    },
  }
}

/** Ending the process would end a running recording too, which is worse than any one failed task. */
function surviveStrayErrors(recordingLog: RecordingLog): void {
  // The terminal that started us may be long gone.
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {})
  // Having a listener is what keeps Node from exiting. By default a rejected promise that nobody
  // handles ends up here too, with 'unhandledRejection' as its origin.
  process.on('uncaughtException', (error, origin) => {
    log.error(`${origin}:`, error)
    // inspect also copes with thrown values that are not errors, and shows the stack of those that
    // are.
    recordingLog.write('error', `[Main] ${origin}: ${inspect(error)}`)
  })
}

/** Two lines that tell support what draws the application. */
async function logGpuDiagnostics(isHardwareAccelerated: boolean): Promise<void> {
  // Whichever settles first wins. The delay gives null, and its timer does not hold the process
  // open.
  const info = await Promise.race([getShell().app.getGpuInfo(), delay(GPU_INFO_TIMEOUT_MS, null, { ref: false })])
  const { displayType, glRenderer, glImplementationParts, inProcessGpu } = info?.auxAttributes ?? {}
  // With no info in time, the summary still says so: timedOut is true, devices is empty and the
  // undefined fields drop out of the JSON.
  const summary = {
    hardwareAccelerationSetting: isHardwareAccelerated ? 'on' : 'off',
    timedOut: info === null,
    displayType,
    glRenderer,
    glImplementationParts,
    inProcessGpu,
    devices: info?.devices ?? [],
  }
  gpuLog.info(`use-angle=default info=${JSON.stringify(summary)}`)
  gpuLog.info(`featureStatus=${JSON.stringify(info?.featureStatus ?? {})}`)
}

/** Keeps a page's warnings, errors and recorder lines. Any other line may hold what somebody said, and is left out. */
export function logPageConsole(page: ShellPage, recordingLog: RecordingLog): void {
  // The two checks are independent. An info line tagged [ScreenRecorder] goes to both logs, one
  // with only 'canvas-diag' goes to the application's log, and a plain warning goes to the
  // recording log.
  page.on('console', (level, text) => {
    if (level === 'warning' || level === 'error' || RECORDING_TAG.test(text)) recordingLog.write(level, text)
    if (SCREEN_RECORDER_LINE.test(text)) pageLog.info(text)
  })
  page.on('crashed', () => recordingLog.write('error', `[Main] the process of page ${page.id} is gone`))
  page.on('unresponsive', () => recordingLog.write('warning', `[Main] page ${page.id} does not respond`))
}

export function serveDiagnostics(onConsentChanged: () => void): void {
  serve(diagnostics, {
    getCrashReports: () => ({ enabled: isCrashReportingEnabled() }),
    // A page whose heap usage is not known gets an empty object, not null.
    rendererMemory: async (caller) => (await caller.getHeapUsage()) ?? {},
    setCrashReports: {
      args: [z.object({ enabled: z.boolean() }).catch({ enabled: true })],
      // A missing or malformed argument has already become enabled: true here.
      run: (_, { enabled }) => {
        const result = setCrashReportingEnabled(enabled)
        // Runs after the choice is set, so the callback reads the new value, and also when saving
        // failed, since the choice holds for this run anyway.
        onConsentChanged()
        return result
      },
    },
  })
}
