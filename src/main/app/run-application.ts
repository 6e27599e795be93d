/** What happens at start and at quit, in order. */
import { createShell } from '@shell/create-shell'
import { runInBackground } from '../background'
import { serveStoredData } from '../cache'
import { watchReachability } from '../cloud/reachability'
import { startCloud } from '../cloud/start'
import { closeDatabase, stopDatabasePollingWorkers } from '../database/connection'
import type { NamedStop } from '../database/polling-workers'
import { startDiagnostics } from '../diagnostics'
import { logGpuDiagnostics } from '../diagnostics/gpu'
import { serveDiagnostics } from '../diagnostics/serve'
import { serveFiles } from '../files/serve'
import { sweepTemporaryFolders } from '../files/temporary'
import { installApplicationMenu, registerRecordingShortcut } from '../menu'
import { serveNotifications } from '../notifications'
import { startOfflineArea } from '../offline'
import { serveFlowOverlays } from '../overlays/config'
import { forwardPowerEvents } from '../power-events'
import { serveRecording } from '../recording/serve'
import { getShell, installShell } from '../shell'
import { serveSignIn } from '../sign-in/serve'
import { restoreMainStrings, serveMainStrings } from '../strings/published'
import { startTray, stopTray } from '../tray'
import { startUpdates } from '../updates'
import { equipNewWindows } from '../window/every-window'
import { openMainWindow } from '../window/open'
import { serveWindows } from '../window/serve'
import { createSplashWindow } from '../window/splash'
import { readHardwareAccelerationEnabled } from './environment/hardware-acceleration'
import { readInstallation } from './environment/installation'
import { assertProfileWritable, chooseProfile } from './environment/profile'
import { parseSwitches, type Switches } from './environment/switches'
import { giveUp } from './give-up'
import { serveApp } from './handlers/app'
import { serveSettings } from './handlers/settings'
import { type LaunchFacts, serveSystem } from './handlers/system'
import { followCloudAddresses, publishLaunchValues } from './launch-values'
import { handleLaunches } from './launches'
import { isQuitting } from './lifecycle'
import { markOfflineInitFailed } from './offline-failure'
import { openDatabaseAtStart } from './open-database'
import { guardQuit } from './quit'
import { registerWithSystem } from './registration'

/** Resolves when start-up is complete. Ends the process when another instance runs, or no window can be had. */
export async function runApplication(): Promise<void> {
  installShell(createShell(readInstallation()))
  const switches = parseSwitches(getShell().app.argv)
  await start(switches).catch((error: unknown) => giveUp(error, switches))
}

async function start(switches: Switches): Promise<void> {
  const { app } = getShell()
  const profile = chooseProfile(switches.userDataDir)
  assertProfileWritable()
  if (!(await app.requestSingleInstanceLock())) {
    console.log('[Main] Quorvel is already running; its window comes forward')
    process.exit(0)
  }

  const stops: NamedStop[] = []
  const hardwareAcceleration = readHardwareAccelerationEnabled()
  handleLaunches()
  guardQuit()
  app.on('will-quit', () => shutDown(stops))
  startDiagnostics()
  equipNewWindows()

  // The browser, the cloud service and the database get ready side by side.
  const cloud = startCloud()
  stops.push(['cloud service', cloud.stop])
  const browser = startBrowser(switches, hardwareAcceleration, cloud.trustedKeyHashes)
  const splash = browser.then(createSplashWindow)
  await Promise.all([browser, cloud.settled, openDatabaseAtStart(splash)])
  if (isQuitting()) return

  runStep('reading the kept texts', restoreMainStrings)
  serveBridge({ profile, hardwareAcceleration })
  try {
    startOfflineArea()
  } catch (error) {
    markOfflineInitFailed(error)
  }
  publishLaunchValues()
  followCloudAddresses()
  runStep('the menu', installApplicationMenu)
  openMainWindow()

  runStep('the tray', startTray)
  runStep('the global shortcut', registerRecordingShortcut)
  runStep('the updater', startUpdates)
  runStep('the power events', forwardPowerEvents)
  runStep('registering with the system', registerWithSystem)
  stops.push(['tray timers', stopTray], ['health ping', watchReachability()])
  runInBackground('[GPU-DIAG] GPU info read', () => logGpuDiagnostics(hardwareAcceleration))
  runInBackground('[Files] the sweep of temporary folders', sweepTemporaryFolders)
}

/** The database closes last: a worker that still held it would keep the process alive. */
function shutDown(stops: NamedStop[]): void {
  const stopped = stopDatabasePollingWorkers(globalThis, stops)
  console.log(`[Main] will-quit: stopped ${stopped.join(', ') || 'no workers'}; closing the database`)
  closeDatabase()
}

async function startBrowser(switches: Switches, hardwareAcceleration: boolean, trustedKeyHashes: string[]) {
  const { app } = getShell()
  if (!hardwareAcceleration) {
    console.log('[Main] Hardware acceleration is off (Settings > Recording); the app draws with the processor.')
  }
  const { inspectUrl } = await app.start({
    headless: switches.headless,
    // Through that port any program on this computer could take over the signed-in window.
    inspectPages: switches.inspectPages && !app.isPackaged,
    fakeMicrophone: switches.fakeMicrophone,
    hardwareAcceleration,
    trustedKeyHashes,
  })
  if (inspectUrl) console.log(`pages: ${inspectUrl}`)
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
  serveDiagnostics()
  serveNotifications()
  serveFlowOverlays()
  serveStoredData()
}

/** For what the application can do without: a failure is logged and start-up goes on. */
function runStep(name: string, step: () => void): void {
  try {
    step()
  } catch (error) {
    console.error(`[Main] ${name} failed:`, error)
  }
}
