/** What happens at start once the browser is on its way, and at quit, in order. */

import { runInBackground } from '@main/background'
import { serveStoredData } from '@main/cache'
import { watchReachability } from '@main/cloud/reachability'
import type { StartedCloud } from '@main/cloud/start'
import { closeDatabase, stopDatabasePollingWorkers } from '@main/database/connection'
import type { NamedStop } from '@main/database/polling-workers'
import { startDiagnostics } from '@main/diagnostics'
import { logGpuDiagnostics } from '@main/diagnostics/gpu'
import { serveDiagnostics } from '@main/diagnostics/serve'
import { sweepTemporaryFolders } from '@main/files/temporary'
import { isQuitting } from '@main/lifecycle'
import { createLogger } from '@main/log'
import { installApplicationMenu, registerRecordingShortcut } from '@main/menu'
import { serveNotifications } from '@main/notifications'
import { serveLocalRecordings } from '@main/offline/recordings/serve'
import { serveLocalTranscriptReads } from '@main/offline/transcripts/serve'
import { serveFlowOverlays } from '@main/overlays/config'
import { serveRecording } from '@main/recording/serve'
import { getRecordingOwner, getRecordingState } from '@main/recording/state'
import { getShell } from '@main/shell'
import { serveSignIn } from '@main/sign-in/serve'
import { restoreMainStrings, serveMainStrings } from '@main/strings/published'
import { serveSync } from '@main/sync/serve'
import { startTray, stopTray } from '@main/tray'
import { initAutoUpdater } from '@main/updates'
import { serveFiles } from '@main/user-files/serve'
import { forwardPowerEvents } from '@main/window/power-events'
import { serveWindows } from '@main/window/serve'
import { startDatabaseCheck } from './database-check'
import { serveApp } from './handlers/app'
import { serveSettings } from './handlers/settings'
import { type LaunchFacts, serveSystem } from './handlers/system'
import { followCloudAddresses, publishLaunchValues } from './launch-values'
import { markOfflineInitFailed } from './offline-failure'
import { openDatabaseAtStart } from './open-database'
import { registerWithSystem } from './registration'
import { equipNewWindows } from './windows/every-window'
import { openMainWindow } from './windows/open'

const log = createLogger('Main')

interface UnderWay {
  cloud: StartedCloud
  splash: Promise<void>
}

export async function startFeatures(facts: LaunchFacts, { cloud, splash }: UnderWay): Promise<void> {
  const stops: NamedStop[] = [['cloud service', cloud.stop]]
  getShell().app.on('will-quit', () => shutDown(stops))
  startDiagnostics({ getRecording: getRecordingState, getOwner: getRecordingOwner })
  equipNewWindows()
  // Two windows that open at once hold each other up, so the splash goes first.
  await Promise.all([splash, cloud.settled, openDatabaseAtStart(splash)])
  if (isQuitting()) return

  runStep('reading the kept texts', restoreMainStrings)
  serveBridge(facts)
  try {
    serveLocalRecordings()
    serveLocalTranscriptReads()
    serveSync()
  } catch (error) {
    markOfflineInitFailed(error)
  }
  publishLaunchValues()
  followCloudAddresses()
  runStep('the menu', installApplicationMenu)
  openMainWindow()

  runStep('the tray', startTray)
  runStep('the global shortcut', registerRecordingShortcut)
  runStep('the updater', initAutoUpdater)
  runStep('the power events', forwardPowerEvents)
  runStep('registering with the system', registerWithSystem)
  stops.push(['tray timers', stopTray], ['health ping', watchReachability()], ['database check', startDatabaseCheck()])
  runInBackground('[GPU-DIAG] GPU info read', () => logGpuDiagnostics(facts.hardwareAcceleration))
  runInBackground('[Files] the sweep of temporary folders', sweepTemporaryFolders)
}

/** The database closes last: a worker that still held it would keep the process alive. */
function shutDown(stops: NamedStop[]): void {
  const stopped = stopDatabasePollingWorkers(globalThis, stops)
  log.info(`will-quit: stopped ${stopped.join(', ') || 'no workers'}; closing the database`)
  closeDatabase()
}

function serveBridge(facts: LaunchFacts): void {
  serveApp()
  serveSystem(facts)
  serveSettings()
  serveSignIn()
  serveWindows()
  serveFiles()
  serveRecording()
  serveMainStrings()
  serveDiagnostics(publishLaunchValues)
  serveNotifications()
  serveFlowOverlays()
  serveStoredData()
}

/** For what the application can do without: a failure is logged and start-up goes on. */
function runStep(name: string, step: () => void): void {
  try {
    step()
  } catch (error) {
    log.error(`${name} failed:`, error)
  }
}
