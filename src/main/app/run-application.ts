/** The start up to the first window. Its imports stay light: all that can wait is in `features.ts`. */

import { startCloud } from '@main/cloud/start'
import { MainLog } from '@main/diagnostics/main-log'
import { guardQuit } from '@main/quit'
import { getShell, installShell } from '@main/shell'
import { mainText } from '@main/strings'
import { printLine } from '@main/terminal'
import { createSplashWindow } from '@main/window/splash'
import { createLogger } from '@node/log'
import { createShell } from '@shell/create-shell'
import { Areas } from './areas'
import { readHardwareAccelerationEnabled } from './environment/hardware-acceleration'
import { readInstallation } from './environment/installation'
import { chooseProfile, findProfileProblem } from './environment/profile'
import { relaunchOnceForUserDataDir } from './environment/relaunch-once'
import { parseSwitches, type Switches } from './environment/switches'
import { giveUp } from './give-up'
import { handleLaunches } from './launches'

const log = createLogger('Main')

/** Resolves when start-up is complete. Ends the process when another instance runs, or no window can be had. */
export async function runApplication(): Promise<void> {
  installShell(createShell({ ...readInstallation(), text: mainText }))
  const switches = parseSwitches(getShell().app.argv)
  const areas = new Areas()
  const mainLog = new MainLog()
  areas.add('log', mainLog)
  getShell().app.on('will-quit', (event) => event.waitUntil(areas.stop()))
  await start(switches, areas, mainLog).catch(async (error: unknown) => {
    log.error('the start failed:', error)
    await mainLog.stop()
    if (!relaunchOnceForUserDataDir(error)) await giveUp(error, switches)
  })
}

async function start(switches: Switches, areas: Areas, mainLog: MainLog): Promise<void> {
  const { app } = getShell()
  const profile = chooseProfile(switches.userDataDir)
  if (!(await takeProfile())) {
    printLine('Quorvel is already running; its window comes forward.')
    process.exit(0)
  }

  const logPath = mainLog.open(profile.userDataPath)
  log.info(`Quorvel ${app.version} starts on ${app.platform} with Node.js ${process.versions.node}`)
  handleLaunches()
  guardQuit()

  // The browser and the cloud service start while the rest of the program loads and the database opens.
  const hardwareAcceleration = readHardwareAccelerationEnabled()
  const cloud = startCloud()
  areas.add('cloud', cloud)
  const announceReady = () => printLine(`Quorvel is ready. Its log is ${logPath}`)
  const browser = startBrowser(switches, hardwareAcceleration, cloud.trustedKeyHashes)
  // Without a screen nobody sees it, and its animation takes a fifth of the whole start.
  const splash = switches.headless ? browser : browser.then(createSplashWindow)
  const features = import('./features').then(({ startFeatures }) =>
    startFeatures(areas, { profile, hardwareAcceleration }, { cloud, splash }, announceReady),
  )
  await Promise.all([splash, features])
}

/** Returns false when another instance has the profile. That one comes forward even where this one could write nothing. */
async function takeProfile(): Promise<boolean> {
  const problem = findProfileProblem()
  const isFirst = await getShell()
    .app.requestSingleInstanceLock()
    .catch((error: unknown) => Promise.reject(problem ?? error))
  if (isFirst && problem) throw problem
  return isFirst
}

async function startBrowser(switches: Switches, hardwareAcceleration: boolean, trustedKeyHashes: string[]) {
  const { app } = getShell()
  if (!hardwareAcceleration) {
    log.info('Hardware acceleration is off (Settings > Recording); the app draws with the processor.')
  }
  const { inspectUrl } = await app.start({
    headless: switches.headless,
    // Through that port any program on this computer could take over the signed-in window.
    inspectPages: switches.inspectPages && !app.isPackaged,
    fakeMicrophone: switches.fakeMicrophone,
    hardwareAcceleration,
    trustedKeyHashes,
  })
  if (inspectUrl) printLine(`pages: ${inspectUrl}`)
}
