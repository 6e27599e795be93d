import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { startDesktopSession } from '@test/fixtures/desktop/session'
import { inPage, type RealShell, startRealShell } from '@test/fixtures/real-shell'
import { removeFolder } from '@test/fixtures/remove-folder'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { startVirtualDisplay, type VirtualDisplay } from '@test/fixtures/virtual-display'
import { waitUntil } from '@test/fixtures/wait-until'
import { afterAll, afterEach, beforeAll, describe, expect, onTestFinished, test } from 'vitest'
import type { MessageBoxOptions, ShellWindow } from '../api'

const SAVE = { title: 'Save the notes', filters: [{ name: 'Text', extensions: ['txt'] }] }

let display: VirtualDisplay
beforeAll(async () => {
  display = await startVirtualDisplay()
})
afterAll(() => display.stop())

/** On a desktop whose only program for a save dialog, if any, is this script. */
async function start(home: string, zenity = 'exit 127', variables = {}): Promise<RealShell> {
  writeFileSync(join(home, 'zenity'), `#!/bin/sh\n${zenity}\n`, { mode: 0o755 })
  writeFileSync(join(home, 'kdialog'), '#!/bin/sh\nexit 127\n', { mode: 0o755 })
  const environment = { PATH: home + delimiter + process.env.PATH, ...variables }
  return startRealShell({ home, display, environment })
}

function dialogShowing({ shell }: RealShell, text: string): Promise<ShellWindow> {
  return waitUntil(`a dialog with "${text}"`, async () => {
    const window = shell.windows.focused()
    const shown = await window?.page.evaluate('document.body.innerText').catch(() => '')
    return String(shown).includes(text) ? window : null
  })
}

const press = (...keys: string[]) => display.run('xdotool', 'key', ...keys)

describe('without any program for dialogs', () => {
  let home: string
  let real: RealShell
  beforeAll(async () => {
    home = mkdtempSync(join(tmpdir(), 'quorvel-test-'))
    real = await start(home)
  })
  afterEach(() => {
    for (const window of real.shell.windows.all()) window.destroy()
  })
  afterAll(async () => {
    await real.stop()
    await removeFolder(home)
  })

  test('a message box shows its texts as text, fits them, and is answered by keyboard or by closing it', async () => {
    const message = '<img src=x> & </script>'
    const options: MessageBoxOptions = {
      type: 'warning',
      title: 'Careful',
      message,
      detail: 'A long story. '.repeat(40),
      buttons: ['Quit', 'Stay', 'Later'],
      defaultId: 1,
      cancelId: 2,
    }
    for (const [keys, expected] of [
      ['Return', 1],
      ['Tab space', 0],
      ['Escape', 2],
      ['alt+F4', 2],
    ] as const) {
      const answer = real.shell.dialogs.showMessageBox(options)
      const box = await dialogShowing(real, message)
      const hiddenHeight = () =>
        [...document.querySelectorAll('html, p')].map((it) => it.scrollHeight - it.clientHeight)
      await expect.poll(() => inPage(box, hiddenHeight)).toEqual([0, 0])
      await press(...keys.split(' '))
      expect(await answer).toBe(expected)
    }
    expect(real.shell.windows.all()).toEqual([])
  })

  test('our own save dialog walks through folders, adds the extension, and asks before it replaces', async () => {
    const folder = join(home, 'papers')
    mkdirSync(join(folder, 'minutes'), { recursive: true })
    writeFileSync(join(folder, 'minutes', 'a.txt'), '')
    const path = real.shell.dialogs.showSaveDialog({ ...SAVE, defaultPath: join(folder, 'notes.txt') })

    await dialogShowing(real, 'minutes')
    await press('x', 'slash', 'y', 'Return')
    await dialogShowing(real, 'Nothing can be saved there')
    await press('shift+Tab', 'Down', 'Return')
    await dialogShowing(real, 'a.txt')
    await press('Tab', 'a', 'Return')
    await dialogShowing(real, 'Replace a.txt?')
    await press('Return')
    await dialogShowing(real, join(folder, 'minutes'))
    await press('b', 'Return')
    expect(await path).toBe(join(folder, 'minutes', 'b.txt'))
  })

  test('our own open dialog takes only a file that exists, and as a folder the one that it shows', async () => {
    const talk = join(home, 'talk.wav')
    writeFileSync(talk, '')
    const enter = (text: string) => display.run('xdotool', 'type', `${text}\n`)

    const file = real.shell.dialogs.showOpenDialog({ title: 'Choose a recording', kind: 'file' })
    await dialogShowing(real, 'Choose a recording')
    await enter(talk.slice(0, -1))
    await dialogShowing(real, 'That file cannot be opened')
    await enter('v')
    expect(await file).toBe(talk)

    const folder = real.shell.dialogs.showOpenDialog({ title: 'Keep models in', kind: 'folder', button: 'Keep here' })
    await dialogShowing(real, 'Keep here')
    await press('Return')
    expect(await folder).toBe(home)
  })

  test("a message box takes the colours of the application's look", async () => {
    const { page } = await real.open({ bridge: true })
    await page.evaluate(`document.documentElement.style.cssText = 'color-scheme: dark; --qv-pop: rgb(1, 2, 3)'`)
    void real.shell.dialogs.showMessageBox({ type: 'info', title: 'Note', message: 'In the dark', buttons: ['OK'] })
    const dialog = await dialogShowing(real, 'In the dark')
    await expect.poll(() => inPage(dialog, () => getComputedStyle(document.body).backgroundColor)).toBe('rgb(1, 2, 3)')
  })
})

test("the system's save dialog goes first, and its cancel is no reason to try another", async () => {
  const home = temporaryFolder()
  const real = await start(home, 'printf "%s\\n" "$@" > "$HOME/asked"; cat "$HOME/answer"')
  onTestFinished(real.stop)
  const ask = (filters = SAVE.filters) =>
    real.shell.dialogs.showSaveDialog({ ...SAVE, filters, defaultPath: '--notes.txt' })
  expect(await ask()).toBeNull()
  const orAnyFile = [...SAVE.filters, { name: 'All files', extensions: ['*'] }]
  for (const [typed, saved, filters] of [
    ['notes.7z', 'notes.7z', orAnyFile],
    ['Minutes 12.03.2026', 'Minutes 12.03.2026.txt', orAnyFile],
    ['Call 9.30am', 'Call 9.30am.txt', orAnyFile],
    ['v1.2', 'v1.2.txt', SAVE.filters],
  ] as const) {
    writeFileSync(join(home, 'answer'), `${join(home, typed)}\n`)
    expect(await ask([...filters])).toBe(join(home, saved))
  }
  expect(readFileSync(join(home, 'asked'), 'utf8')).toMatch(
    /--filename=\/.*--notes\.txt\n--file-filter=Text \| \*\.txt/,
  )
})

test("the desktop's portal goes before any program, even when it answers at once", async () => {
  const { bus, env } = await startDesktopSession()
  const real = await start(temporaryFolder(), 'echo /wrong.txt', env)
  onTestFinished(real.stop)
  const portal = { service: 'org.freedesktop.portal.Desktop', path: '/org/freedesktop/portal/desktop' }
  const daemon = { service: 'org.freedesktop.DBus', path: '/org/freedesktop/DBus', interface: 'org.freedesktop.DBus' }
  async function run(_parent: string, _title: string, options: Record<string, { value: string }>) {
    const [names] = await bus.call<[string[]]>(daemon, 'ListNames')
    const uris = bus.variant('as', [`file:///tmp/my%20${options.current_name?.value}`])
    for (const name of names.filter((each) => each.startsWith(':'))) {
      const path = `${portal.path}/request/${name.slice(1).replace('.', '_')}/${options.handle_token?.value}`
      bus.emit({ ...portal, path, interface: 'org.freedesktop.portal.Request' }, 'Response', 'ua{sv}', 0, { uris })
    }
    return portal.path
  }
  bus.serve(
    { ...portal, interface: 'org.freedesktop.portal.FileChooser' },
    { methods: { SaveFile: { takes: 'ssa{sv}', gives: 'o', run } } },
  )
  await bus.takeName(portal.service)
  expect(await real.shell.dialogs.showSaveDialog({ ...SAVE, defaultPath: 'notes.txt' })).toBe('/tmp/my notes.txt')
})
