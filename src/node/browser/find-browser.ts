/*
 * Finds the Chromium-based browser that draws the windows. A name in `QUORVEL_BROWSER` replaces
 * the usual places of the platform entirely. Otherwise the search first leaves out snap folders,
 * and takes them in only when nothing else is found.
 */
import { delimiter, join } from 'node:path'
import { findProgram } from '@node/find-program'
import { AppError } from '@shared/errors'

/**
 * The order is the preference: `chromium` wins over `google-chrome` when both are installed.
 */
const LINUX_NAMES = [
  'chromium',
  'google-chrome-stable',
  'google-chrome',
  'chromium-browser',
  'microsoft-edge-stable',
  'microsoft-edge',
  'brave-browser',
]
const LINUX_PLACES = ['/opt/google/chrome/chrome', '/opt/microsoft/msedge/msedge', '/opt/brave.com/brave/brave']
const MAC_NAMES = ['Google Chrome', 'Chromium', 'Microsoft Edge', 'Brave Browser']
const WINDOWS_PROGRAMS = [
  'Google/Chrome/Application/chrome.exe',
  'Chromium/Application/chrome.exe',
  'Microsoft/Edge/Application/msedge.exe',
  'BraveSoftware/Brave-Browser/Application/brave.exe',
]

/** The script runs some twenty programs before the browser, and adds the extensions of the system. */
const LAUNCHER_SCRIPT = '/usr/bin/chromium'
const BEHIND_THE_LAUNCHER = '/usr/lib/chromium/chromium'

/**
 * A chosen browser that cannot be found is an error, without falling back on another one, so that
 * the setting is not silently ignored.
 */
export function findBrowser(platform: NodeJS.Platform, environment: NodeJS.ProcessEnv): string {
  const chosen = environment.QUORVEL_BROWSER
  const places = chosen ? [chosen] : usualPlaces(platform, environment)
  const path = (chosen ? undefined : findOutsideSnaps(places, environment)) ?? findProgram(places, environment)
  // Goes past the launcher to the program itself, but keeps the launcher if that is missing. A
  // launcher named by the user is left alone.
  if (path === LAUNCHER_SCRIPT && !chosen) return findProgram([BEHIND_THE_LAUNCHER], environment) ?? path
  if (path) return path
  throw new AppError(
    'NO_BROWSER',
    chosen
      ? `QUORVEL_BROWSER names "${chosen}", which is not a program that can be run.`
      : 'No browser was found to draw the windows. Install Chromium, Chrome, Edge or Brave, or name one in QUORVEL_BROWSER.',
  )
}

/** A snap may not write to hidden folders of the home, where the profile lies. */
function findOutsideSnaps(places: string[], environment: NodeJS.ProcessEnv): string | undefined {
  const folders = (environment.PATH ?? '').split(delimiter)
  // Fits `/snap/bin` and `/snap/bin/` at the end of a folder, but not a folder below them.
  const isOfSnaps = (folder: string) => /\/snap\/bin\/?$/.test(folder)
  // Hands over only a `PATH`, which limits the search for bare names to the given folders.
  const search = (names: string[], path: string[]) => findProgram(names, { PATH: path.join(delimiter) })
  // Looked up in the snap folders alone. If it is there, `/usr/bin/chromium-browser` is dropped
  // along with the bare name, since both end alike.
  const hasChromiumSnap = search(['chromium'], folders.filter(isOfSnaps)) !== undefined
  return search(
    // Ubuntu's package of this name only starts the snap.
    places.filter((place) => !(hasChromiumSnap && place.endsWith('chromium-browser'))),
    folders.filter((folder) => !isOfSnaps(folder)),
  )
}

function usualPlaces(platform: NodeJS.Platform, environment: NodeJS.ProcessEnv): string[] {
  switch (platform) {
    case 'darwin':
      // Each name is tried in the system's applications and then in the user's own before the next
      // name has its turn.
      return MAC_NAMES.flatMap((name) =>
        ['/', environment.HOME ?? '/'].map((root) => join(root, `Applications/${name}.app/Contents/MacOS/${name}`)),
      )
    case 'win32': {
      const roots = [environment.PROGRAMFILES, environment['PROGRAMFILES(X86)'], environment.LOCALAPPDATA]
      // An unset variable adds no path. Chrome under any of the roots comes before Chromium.
      return WINDOWS_PROGRAMS.flatMap((program) => roots.flatMap((root) => (root ? join(root, program) : [])))
    }
    default:
      // Bare names depend on the `PATH`; the full paths after them also find a browser when the
      // `PATH` is short.
      return [...LINUX_NAMES, ...LINUX_NAMES.map((name) => `/usr/bin/${name}`), ...LINUX_PLACES]
  }
}
