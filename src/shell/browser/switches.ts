import { existsSync, statfsSync } from 'node:fs'
import type { StartOptions } from '../api'
import { MADE_UP_DISPLAY } from '../displays/choose'
import { PAGE_HOST } from '../injected/protocol'

const ENOUGH_SHARED_MEMORY_BYTES = 1024 ** 3

/** Every start needs these, also one that only hands a window over to the running browser. */
export function profileSwitches(profileFolder: string): string[] {
  return [
    `--user-data-dir=${profileFolder}`,
    // Without it each window shows a bar that warns of our other switches.
    '--test-type',
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ...(hasLittleSharedMemory() ? ['--disable-dev-shm-usage'] : []),
  ]
}

/** As in many containers. Pages crash when it runs out. */
function hasLittleSharedMemory(): boolean {
  if (!existsSync('/dev/shm')) return false
  const { bavail, bsize } = statfsSync('/dev/shm')
  return bavail * bsize < ENOUGH_SHARED_MEMORY_BYTES
}

const UNWANTED_FEATURES = [
  'AutofillServerCommunication',
  'BackForwardCache',
  'GlobalMediaControls',
  'LensOverlay',
  'MediaRouter',
  'OptimizationHints',
  'OverscrollHistoryNavigation',
  // A page that hangs must not take with it the dialog that says so.
  'ProcessPerSiteUpToMainFrameThreshold',
  'TouchpadOverscrollHistoryNavigation',
  'Translate',
  // Our windows have no address bar, yet each would load its popups in a renderer process of their own.
  'PreloadTopChromeWebUI',
  'WebUIOmniboxAimPopup',
  'WebUIOmniboxPopup',
]

/** A browser that does no background work of its own. */
export const QUIET_SWITCHES = [
  '--no-startup-window',
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-breakpad',
  '--disable-component-extensions-with-background-pages',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-extensions',
  '--disable-pings',
  '--disable-search-engine-choice-screen',
  '--disable-sync',
  '--hide-crash-restore-bubble',
  '--password-store=basic',
  '--use-mock-keychain',
]

/** A hidden window may be recording. */
const FULL_SPEED_SWITCHES = [
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  '--autoplay-policy=no-user-gesture-required',
]

export interface WindowSwitchOptions extends StartOptions {
  name: string
  serverPort: number
  /** 0 lets the browser choose. */
  inspectPort: number
  usesX11: boolean
}

export function windowSwitches(options: WindowSwitchOptions): string[] {
  const { width, height } = MADE_UP_DISPLAY.bounds
  const switches = [
    ...QUIET_SWITCHES,
    ...FULL_SPEED_SWITCHES,
    `--disable-features=${UNWANTED_FEATURES}`,
    '--disable-pinch',
    `--class=${options.name}`,
    `--host-resolver-rules=MAP ${PAGE_HOST}:80 127.0.0.1:${options.serverPort}`,
  ]
  if (options.headless) switches.push('--headless=new', `--screen-info={${width}x${height}}`)
  else if (process.platform === 'linux') switches.push(`--ozone-platform=${options.usesX11 ? 'x11' : 'wayland'}`)
  // Without it the address of a link under the pointer shows in a corner of the window, over our own page.
  if (!options.headless) switches.push('--force-app-mode')
  if (options.inspectPages) switches.push(`--remote-debugging-port=${options.inspectPort}`)
  if (options.hardwareAcceleration === false) switches.push('--disable-gpu')
  if (options.trustedKeyHashes?.length)
    switches.push(`--ignore-certificate-errors-spki-list=${options.trustedKeyHashes}`)
  if (options.fakeMicrophone) {
    switches.push(
      '--use-fake-device-for-media-stream',
      `--use-file-for-fake-audio-capture=${options.fakeMicrophone}%noloop`,
    )
  }
  return joinFeatureLists([...switches, ...(options.browserSwitches ?? [])])
}

/** Of a switch that is given twice the browser reads only the last. */
function joinFeatureLists(switches: string[]): string[] {
  return ['--enable-features=', '--disable-features='].reduce((all, prefix) => {
    const lists = all.filter((each) => each.startsWith(prefix)).map((each) => each.slice(prefix.length))
    return lists.length < 2 ? all : [...all.filter((each) => !each.startsWith(prefix)), prefix + lists.join(',')]
  }, switches)
}
