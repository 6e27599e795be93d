import { spawn } from 'node:child_process'
import { dirname, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { AppError, errorCode } from '@shared/errors'
import type { Platform } from '@shared/launch-values'
import { SECOND } from '@shared/time/durations'
import type { ShellDesktop } from '../api'
import type { Address, Bus } from './bus'

interface OutsideOptions {
  platform: Platform
  environment: NodeJS.ProcessEnv
  sessionBus: Promise<Bus | null>
  getBrowserPath(): string | null
}

/** Each takes the address or path as one further argument; no shell ever reads it. */
const OPENERS: Record<Platform, [program: string, ...args: string[]]> = {
  linux: ['xdg-open'],
  darwin: ['open'],
  win32: ['rundll32.exe', 'url.dll,FileProtocolHandler'],
}

const FILE_MANAGER: Address = {
  service: 'org.freedesktop.FileManager1',
  path: '/org/freedesktop/FileManager1',
  interface: 'org.freedesktop.FileManager1',
}

/** An opener may run as long as the program it started. One that has not failed by now has done its work. */
const FAILURE_WINDOW_MS = 2 * SECOND

export function createOutside(options: OutsideOptions): ShellDesktop['outside'] {
  const { platform, environment, sessionBus, getBrowserPath } = options
  const [opener, ...openerArgs] = OPENERS[platform]
  const open = (target: string) => launch(opener, [...openerArgs, target], environment)
  /** The file manager of Windows reports a failure also when it has opened something. */
  const explore = (quoted: string) =>
    launch('explorer.exe', [quoted], environment, true).catch((error) => {
      if (errorCode(error) !== 'OPEN_FAILED') throw error
    })

  return {
    async openUrl(url) {
      // Written out by the parser, an address can never be taken for a switch.
      const { href, protocol } = new URL(url)
      try {
        await open(href)
      } catch (error) {
        const browser = getBrowserPath()
        if (!browser || !['http:', 'https:'].includes(protocol)) throw error
        // No profile is named, so it is the person's own. The browser refuses to start as root with its sandbox.
        await launch(browser, process.getuid?.() === 0 ? ['--no-sandbox', href] : [href], environment)
      }
    },

    // The opener of Windows is for addresses: of a path it reads only the letters of the system's language.
    openPath: (path) => (platform === 'win32' ? explore(`"${resolve(path)}"`) : open(resolve(path))),

    async showItemInFolder(path) {
      const file = resolve(path)
      if (platform === 'darwin') return launch(opener, ['-R', file], environment)
      // It wants the quotes there.
      if (platform === 'win32') return explore(`/select,"${file}"`)
      const bus = await sessionBus
      const isSelected = await bus?.call(FILE_MANAGER, 'ShowItems', 'ass', [pathToFileURL(file).href], '').then(
        () => true,
        () => false,
      )
      if (!isSelected) await open(dirname(file))
    },
  }
}

/** The program lives on by itself, also after we have quit. Only Windows cares whether arguments are quoted already. */
function launch(program: string, args: string[], env: NodeJS.ProcessEnv, areQuoted = false): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, {
      env,
      detached: true,
      stdio: 'ignore',
      windowsVerbatimArguments: areQuoted,
    })
    const timer = setTimeout(resolve, FAILURE_WINDOW_MS)
    child.once('error', reject)
    child.once('close', (status) => {
      clearTimeout(timer)
      if (status === 0) resolve()
      else reject(new AppError('OPEN_FAILED', `${program} ended with status ${status}`))
    })
    child.unref()
  })
}
