import { execFile } from 'node:child_process'
import { mkdir, rm, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { AppError } from '@shared/errors'
import { SECOND } from '@shared/time/durations'
import type { ShellApp, ShellDesktop } from '../api'

type App = Pick<ShellApp, 'name' | 'platform' | 'command' | 'getFolder'>

const REGISTER_TIMEOUT_MS = 10 * SECOND

/** Makes the application known to a Linux desktop, by desktop entries in the person's own folders. */
export function createRegistration(app: App, env: NodeJS.ProcessEnv): ShellDesktop['registration'] {
  const entryName = `${app.name.toLowerCase().replaceAll(/[^a-z0-9]+/g, '-')}.desktop`
  const home = env.HOME || homedir()
  const autostartEntry = join(env.XDG_CONFIG_HOME || join(home, '.config'), 'autostart', entryName)
  const launcherEntry = join(env.XDG_DATA_HOME || join(home, '.local', 'share'), 'applications', entryName)

  return {
    async setOpenAtLogin(on) {
      if (on) await writeEntry(app, autostartEntry, [`Exec=${quoteCommand(app.command)}`])
      else await rm(autostartEntry, { force: true })
    },

    async setAsHandlerOf(scheme) {
      const type = `x-scheme-handler/${scheme}`
      await writeEntry(app, launcherEntry, [`Exec=${quoteCommand(app.command)} %u`, `MimeType=${type};`])
      await promisify(execFile)('xdg-mime', ['default', entryName, type], { env, timeout: REGISTER_TIMEOUT_MS })
    },
  }
}

async function writeEntry(app: App, path: string, lines: string[]): Promise<void> {
  if (app.platform !== 'linux') throw new AppError('NOT_SUPPORTED', 'This system takes no desktop entries')
  const icon = join(app.getFolder('resources'), 'icon.png')
  const entry = ['[Desktop Entry]', 'Type=Application', `Name=${app.name}`, `Icon=${icon}`, 'Terminal=false', ...lines]
  await mkdir(dirname(path), { recursive: true })
  await writeFile(path, `${entry.join('\n')}\n`)
}

function quoteCommand(command: string[]): string {
  return command.map(quoteArgument).join(' ')
}

/** An entry is unescaped twice, as a text and then as a command line. Simple readers know no quotes at all. */
function quoteArgument(argument: string): string {
  if (/^[\w./=+@:,-]+$/.test(argument)) return argument
  const quoted = `"${argument.replaceAll(/["`$\\]/g, '\\$&')}"`
  return quoted.replaceAll('\\', '\\\\').replaceAll('\n', '\\n').replaceAll('%', '%%')
}
