import { QUIET_SWITCHES } from '@node/browser/switches'
import type { Platform } from '@shared/launch-values'
import type { StartOptions } from '../api'
import { MADE_UP_DISPLAY } from '../displays/choose'
import { PAGE_HOST } from '../injected/protocol'

const UNWANTED_FEATURES = [
  'AutofillServerCommunication',
  'BackForwardCache',
  // A meeting's screen is captured once its sound runs, which may be long after the click.
  'GetDisplayMediaRequiresUserActivation',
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

/** A hidden window may be recording. */
const FULL_SPEED_SWITCHES = [
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  '--autoplay-policy=no-user-gesture-required',
]

/** So that the browser calls its screen by the name below. On Linux the environment says so. */
const ENGLISH_SWITCHES = { win32: ['--lang=en'], darwin: ['-AppleLanguages', '(en)'] }

/** What the browser calls the screen in its picker when there is only one, in English. */
export const CAPTURED_SCREEN_NAME = 'Entire screen'

interface WindowSwitchOptions extends StartOptions {
  name: string
  serverPort: number
  /** 0 lets the browser choose. */
  inspectPort: number
  usesX11: boolean
  /** A window with this in its title is captured without the browser's picker, and so is the only screen. */
  captureMark: string
  platform: Platform
}

export function windowSwitches(options: WindowSwitchOptions): string[] {
  const { width, height } = MADE_UP_DISPLAY.bounds
  const switches = [
    ...QUIET_SWITCHES,
    ...FULL_SPEED_SWITCHES,
    `--disable-features=${UNWANTED_FEATURES}`,
    '--disable-pinch',
    // Its picker of screens would still fade away in the first pictures of what it captures.
    '--wm-window-animations-disabled',
    `--class=${options.name}`,
    `--host-resolver-rules=MAP ${PAGE_HOST}:80 127.0.0.1:${options.serverPort}`,
  ]
  if (options.headless) switches.push('--headless=new', `--screen-info={${width}x${height}}`)
  else if (options.platform === 'linux') switches.push(`--ozone-platform=${options.usesX11 ? 'x11' : 'wayland'}`)
  if (options.platform !== 'linux') switches.push(...ENGLISH_SWITCHES[options.platform])
  // Elsewhere than on Linux the computer's sound is captured in this way too. Without a screen nobody could answer the picker.
  if (options.usesX11 || options.platform !== 'linux') {
    switches.push(
      `--auto-select-desktop-capture-source=${CAPTURED_SCREEN_NAME}`,
      `--auto-select-window-capture-source-by-title=${options.captureMark}`,
    )
  }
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
  return switches
}
