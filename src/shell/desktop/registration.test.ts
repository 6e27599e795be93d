/*
 * Runs the registration for Linux, Windows and macOS, each time with a temporary home folder, and
 * checks the files it leaves there or the programs it calls. Where the system's own programs must
 * not run, watchCalls puts small scripts in their place that write down their arguments. It comes
 * before setUp, which copies PATH at the moment it is called.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Platform } from '@shared/launch-values'
import { installPrograms } from '@test/fixtures/programs-on-path'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test, vi } from 'vitest'
import { createFakeShell } from '../fake'
import { createRegistration, throughItsBundle } from './registration'

function setUp(command: string[], platform: Platform = 'linux', addToStartMenu = vi.fn()) {
  // With no XDG variables in here, the entries fall back to folders below HOME.
  const env = { HOME: temporaryFolder(), PATH: process.env.PATH }
  const { app } = createFakeShell()
  Object.assign(app, { name: 'Quorvel Desktop', platform, command })
  return { env, addToStartMenu, registration: createRegistration(app, env, addToStartMenu) }
}

test('opening at log-in is an entry that quotes its command, and goes again', async () => {
  const { env, registration } = setUp(['/usr/bin/node', '/home/ada/100% "my" $apps/quorvel.mjs'])
  const entry = join(env.HOME, '.config/autostart/quorvel-desktop.desktop')

  await registration.setOpenAtLogin(true)
  // The path to node has only plain characters and stays bare. In the other argument a quote gains
  // one backslash for the command line, which is then doubled for the text, and the percent sign
  // is doubled.
  expect(readFileSync(entry, 'utf8').split('\n')).toContain(
    String.raw`Exec=/usr/bin/node "/home/ada/100%% \\"my\\" \\$apps/quorvel.mjs"`,
  )
  await registration.setOpenAtLogin(false)
  // Switching off twice shows that a missing entry is no error.
  await registration.setOpenAtLogin(false)
  expect(existsSync(entry)).toBe(false)
})

test('the system hands links of our scheme to our command', async () => {
  const { env, registration } = setUp(['/bin/echo', 'started'])
  await registration.setAsHandlerOf('quorvel')
  // The command is echo, so the output is what our program would be given: its own argument, then
  // the link in place of %u.
  const output = execFileSync('xdg-open', ['quorvel://record'], { env: { ...env, DISPLAY: ':987' }, encoding: 'utf8' })
  expect(output).toBe('started quorvel://record\n')
})

/** Returns what each of these programs was called with. */
function watchCalls(...programs: string[]): () => string[] {
  const log =
    'printf "%s" "$(basename "$0")" >> "$(dirname "$0")/calls"; printf " [%s]" "$@" >> "$(dirname "$0")/calls"'
  // Each call becomes one line in a file beside the scripts. Brackets around every argument show
  // where it begins and ends, as in "reg.exe [add] [/f]".
  const folder = installPrograms(
    Object.fromEntries(programs.map((name) => [name, `${log}; echo >> "$(dirname "$0")/calls"`])),
  )
  return () => readFileSync(join(folder, 'calls'), 'utf8').trim().split('\n')
}

test('Windows: both are entries in the person’s own part of the registry, and we are in the Start menu', async () => {
  const calls = watchCalls('reg.exe')
  const { registration, addToStartMenu } = setUp(['C:\\Program Files\\node.exe', 'C:\\quorvel.mjs'], 'win32')
  await registration.setOpenAtLogin(true)
  await registration.setAsHandlerOf('quorvel')
  const command = '"C:\\Program Files\\node.exe" "C:\\quorvel.mjs"'
  const classes = 'HKCU\\Software\\Classes\\quorvel'
  // Comparing the whole list also fixes the order, and shows that switching on does not query
  // first.
  expect(calls()).toEqual([
    `reg.exe [add] [HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Run] [/v] [Quorvel Desktop] [/d] [${command}] [/f]`,
    `reg.exe [add] [${classes}] [/ve] [/d] [URL:Quorvel Desktop] [/f]`,
    `reg.exe [add] [${classes}] [/v] [URL Protocol] [/f]`,
    `reg.exe [add] [${classes}\\shell\\open\\command] [/ve] [/d] [${command} "%1"] [/f]`,
  ])
  const [program, args] = ['C:\\Program Files\\node.exe', '"C:\\quorvel.mjs"']
  expect(addToStartMenu).toHaveBeenCalledWith(expect.objectContaining({ name: 'Quorvel Desktop', program, args }))
})

test('macOS: a file opens it at log-in, and a small program hands links on', async () => {
  const calls = watchCalls('osacompile', 'plutil', 'codesign')
  const { env, registration } = setUp(['/usr/local/bin/node', '/Users/ada/"my" & quorvel.mjs'], 'darwin')
  await registration.setOpenAtLogin(true)
  const loginItem = join(env.HOME, 'Library/LaunchAgents/app.quorvel-desktop.plist')
  expect(readFileSync(loginItem, 'utf8')).toContain('<string>/Users/ada/&quot;my&quot; &amp; quorvel.mjs</string>')
  await registration.setOpenAtLogin(false)
  expect(existsSync(loginItem)).toBe(false)

  // The last program, which tells macOS of the new one, has a path of its own and no stand-in.
  await expect(registration.setAsHandlerOf('quorvel')).rejects.toMatchObject({ code: 'REGISTRATION_FAILED' })
  // The calls before the failing one were still written down.
  const done = calls().join('\n')
  expect(done).toContain(String.raw`quoted form of "/Users/ada/\"my\" & quorvel.mjs"`)
  expect(done).toContain('"CFBundleURLSchemes":["quorvel"]')
  expect(done).toContain('codesign [--force] [--sign] [-]')

  const packaged = setUp(['/Applications/Quorvel.app/Contents/Resources/node', 'quorvel.mjs'], 'darwin')
  await packaged.registration.setOpenAtLogin(true)
  const file = readFileSync(join(packaged.env.HOME, 'Library/LaunchAgents/app.quorvel-desktop.plist'), 'utf8')
  // The label stands behind its key on the same line, so this pattern passes over it and finds the
  // program arguments alone.
  const strings = [...file.matchAll(/^ +<string>(.*)<\/string>/gm)].map(([, text]) => text)
  const opener = ['/usr/bin/open', '-n', '-a', '/Applications/Quorvel.app', '--args']
  expect(strings).toEqual(opener)
  // As the restart after an update does.
  const restart = ['/Applications/Quorvel.app/Contents/Resources/node', 'quorvel.mjs', '--hidden']
  // The program and script give way to the bundle, and only what follows them is kept.
  expect(throughItsBundle(restart)).toEqual([...opener, '--hidden'])
})
