/** Makes the application known to the system, for this person alone: it opens at log-in, and opens links of ours. */
import { mkdir, rm, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { runProgram } from '@node/processes/run'
import { AppError, errorMessage } from '@shared/errors'
import { escapeHtml } from '@shared/text/escape-html'
import { SECOND } from '@shared/time/durations'
import type { ShellApp, ShellDesktop } from '../api'
import type { StartMenuEntry } from './windows/start-menu'

type App = Pick<ShellApp, 'name' | 'platform' | 'command' | 'getFolder'>
type Registration = ShellDesktop['registration']

/**
 * Holds for each program by itself. Making a link handler on macOS runs five of them in a row.
 */
const TIMEOUT_MS = 10 * SECOND

/** `addToStartMenu` is called on Windows. */
export function createRegistration(
  app: App,
  env: NodeJS.ProcessEnv,
  addToStartMenu: (entry: StartMenuEntry) => unknown,
): Registration {
  if (app.platform === 'win32') return byRegistry(app, env, addToStartMenu)
  return app.platform === 'darwin' ? byPropertyLists(app, env) : byDesktopEntries(app, env)
}

/**
 * Gives every failure the same error code. A program that cannot be run counts as exit code null,
 * which is not 0 either, so it takes the same path as one that reports a failure.
 */
async function run(env: NodeJS.ProcessEnv, program: string, ...args: string[]): Promise<void> {
  const { exitCode, stderr } = await runProgram(program, args, { env, timeoutMs: TIMEOUT_MS }).catch(
    (error: unknown) => ({ exitCode: null, stderr: errorMessage(error) }),
  )
  const reason = stderr || `exit code ${exitCode}`
  if (exitCode !== 0) throw new AppError('REGISTRATION_FAILED', `${program} ${args[0]} failed: ${reason}`)
}

/**
 * Linux: one file in the autostart folder opens the application at log-in, another among the
 * applications makes it known for links. Both have the same file name.
 */
function byDesktopEntries(app: App, env: NodeJS.ProcessEnv): Registration {
  const entryName = `${toFileName(app.name)}.desktop`
  const home = env.HOME || homedir()
  // An empty variable counts as unset, which is why this is not "??".
  const autostartEntry = join(env.XDG_CONFIG_HOME || join(home, '.config'), 'autostart', entryName)
  const launcherEntry = join(env.XDG_DATA_HOME || join(home, '.local', 'share'), 'applications', entryName)

  async function writeEntry(path: string, lines: string[]): Promise<void> {
    const icon = join(app.getFolder('resources'), 'icon.png')
    const entry = [
      '[Desktop Entry]',
      'Type=Application',
      `Name=${app.name}`,
      `Icon=${icon}`,
      'Terminal=false',
      ...lines,
    ]
    // A new home folder may have no autostart or applications folder yet.
    await mkdir(dirname(path), { recursive: true })
    await writeFile(path, `${entry.join('\n')}\n`)
  }

  return {
    async setOpenAtLogin(on) {
      if (on) await writeEntry(autostartEntry, [`Exec=${quoteForEntry(app.command)}`])
      else await rm(autostartEntry, { force: true })
    },

    async setAsHandlerOf(scheme) {
      const type = `x-scheme-handler/${scheme}`
      // The %u is added after quoting, which would have doubled its percent sign. The entry is
      // written before xdg-mime is told its name.
      await writeEntry(launcherEntry, [`Exec=${quoteForEntry(app.command)} %u`, `MimeType=${type};`])
      await run(env, 'xdg-mime', 'default', entryName, type)
    },
  }
}

/**
 * "Quorvel Desktop" becomes "quorvel-desktop". The result names the desktop entries and the macOS
 * login item, so after a change here, switching off would no longer find the files written before.
 */
function toFileName(name: string): string {
  return name.toLowerCase().replaceAll(/[^a-z0-9]+/g, '-')
}

/** An entry is unescaped twice, as a text and then as a command line. Simple readers know no quotes at all. */
function quoteForEntry(command: string[]): string {
  const quote = (argument: string) => {
    // Plain arguments stay bare for the simple readers. An empty one does not match and becomes a
    // pair of quotes.
    if (/^[\w./=+@:,-]+$/.test(argument)) return argument
    const quoted = `"${argument.replaceAll(/["`$\\]/g, '\\$&')}"`
    // The order matters: the backslashes just added for the command line must themselves be
    // doubled for the text. "$a" is first "\$a", then "\\$a". A lone percent sign would start a
    // field code such as %u.
    return quoted.replaceAll('\\', '\\\\').replaceAll('\n', '\\n').replaceAll('%', '%%')
  }
  return command.map(quote).join(' ')
}

const LOGIN_ITEMS = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Run'
const CLASSES = 'HKCU\\Software\\Classes'

function byRegistry(
  app: App,
  env: NodeJS.ProcessEnv,
  addToStartMenu: (entry: StartMenuEntry) => unknown,
): Registration {
  const reg = (...args: string[]) => run(env, 'reg.exe', ...args)
  const { name, command } = app
  // A path has no quotes here.
  const quote = (argument: string) => `"${argument}"`
  const commandLine = command.map(quote).join(' ')
  return {
    async setOpenAtLogin(on) {
      const item = [LOGIN_ITEMS, '/v', name]
      // Deleting a value that is not there makes reg.exe fail, so switching off asks first. Any
      // failure of the query counts as absent.
      const isThere = () =>
        reg('query', ...item).then(
          () => true,
          () => false,
        )
      // Without /f, reg.exe would ask before it overwrites a value.
      if (on) await reg('add', ...item, '/d', commandLine, '/f')
      else if (await isThere()) await reg('delete', ...item, '/f')
    },

    async setAsHandlerOf(scheme) {
      const key = `${CLASSES}\\${scheme}`
      await reg('add', key, '/ve', '/d', `URL:${name}`, '/f')
      // Windows takes a class for a link scheme when this value exists; its content does not
      // matter.
      await reg('add', key, '/v', 'URL Protocol', '/f')
      // Windows puts the link in place of %1. The quotes keep it one argument.
      await reg('add', `${key}\\shell\\open\\command`, '/ve', '/d', `${commandLine} "%1"`, '/f')

      // Last, because a company may not let programs add to the menu.
      const [program = '', ...args] = command
      const iconPath = join(app.getFolder('resources'), 'icon.ico')
      await addToStartMenu({ name, program, args: args.map(quote).join(' '), iconPath })
    },
  }
}

/** The program that macOS starts for a link. It gets links as events, not as arguments, and hands them to us. */
const LINK_PROGRAM = `on open location theLink
  do shell script COMMAND & " " & quoted form of theLink & " >/dev/null 2>&1 &"
end open location`

const LAUNCH_SERVICES =
  '/System/Library/Frameworks/CoreServices.framework/Frameworks/LaunchServices.framework/Support/lsregister'

/**
 * The microphone is allowed to a whole `.app`. Started by itself, the program inside one could not even ask for it. Without
 * `-n`, macOS would bring the running one forward and drop the arguments.
 */
export function throughItsBundle(command: string[]): string[] {
  // "/Applications/Quorvel.app/Contents/Resources/node" gives "/Applications/Quorvel.app". A
  // program outside a bundle gives undefined, and the command comes back unchanged.
  const bundle = command[0]?.match(/^(.*\.app)\/Contents\//)?.[1]
  // The bundle knows its program and our script by itself.
  return bundle ? ['/usr/bin/open', '-n', '-a', bundle, '--args', ...command.slice(2)] : command
}

function byPropertyLists(app: App, env: NodeJS.ProcessEnv): Registration {
  const { name } = app
  const command = throughItsBundle(app.command)
  const home = env.HOME || homedir()
  const label = `app.${toFileName(name)}`
  const loginItem = join(home, 'Library', 'LaunchAgents', `${label}.plist`)

  return {
    async setOpenAtLogin(on) {
      if (!on) return rm(loginItem, { force: true })
      // A path may hold "&" or "<", which would break the XML.
      const strings = command.map((argument) => `    <string>${escapeHtml(argument)}</string>`)
      const lines = [
        '<?xml version="1.0" encoding="UTF-8"?>',
        '<plist version="1.0">',
        '<dict>',
        `  <key>Label</key><string>${label}</string>`,
        '  <key>RunAtLoad</key><true/>',
        '  <key>ProgramArguments</key>',
        '  <array>',
        ...strings,
        '  </array>',
        '</dict>',
        '</plist>',
      ]
      await mkdir(dirname(loginItem), { recursive: true })
      await writeFile(loginItem, `${lines.join('\n')}\n`)
    },

    async setAsHandlerOf(scheme) {
      const program = join(app.getFolder('userData'), `${name} Links.app`)
      const info = join(program, 'Contents', 'Info.plist')
      const types = JSON.stringify([{ CFBundleURLName: name, CFBundleURLSchemes: [scheme] }])
      // Two layers of quoting: quoteForScript makes each argument a text of AppleScript, and
      // "quoted form of" quotes that text for the shell when a link arrives.
      const quotedCommand = command.map((argument) => `quoted form of ${quoteForScript(argument)}`).join(' & " " & ')
      // The bundle is made anew each time, because plutil refuses to insert a key that already
      // exists.
      await rm(program, { recursive: true, force: true })
      // The command is filled in by a function, since in a plain replacement text "$&" or "$$"
      // from a path would have a meaning of its own.
      await run(
        env,
        'osacompile',
        '-o',
        program,
        '-e',
        LINK_PROGRAM.replace('COMMAND', () => quotedCommand),
      )
      // Both changes to the property list come before signing, as the signature covers that file.
      await run(env, 'plutil', '-insert', 'CFBundleURLTypes', '-json', types, info)
      await run(env, 'plutil', '-replace', 'CFBundleIdentifier', '-string', `${label}.links`, info)
      // It was signed as it was before.
      await run(env, 'codesign', '--force', '--sign', '-', program)
      // Launch Services has to read the bundle in its final state, so this comes last.
      await run(env, LAUNCH_SERVICES, '-f', program)
    },
  }
}

function quoteForScript(text: string): string {
  return `"${text.replaceAll(/["\\]/g, '\\$&')}"`
}
