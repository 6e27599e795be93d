import { existsSync, statfsSync } from 'node:fs'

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
