import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { installPrograms } from '@test/fixtures/programs-on-path'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { waitUntil } from '@test/fixtures/wait-until'
import { expect, onTestFinished, test, vi } from 'vitest'
import { projectDir } from '../../../../scripts/project.mjs'
import type { Bitmap } from '../../api'
import { createMacServices } from '.'

/**
 * The bytes are blue, green, red and alpha, with the colours already multiplied by alpha. At an
 * alpha of 128, a red of 128 is full and a green of 64 is half, which makes orange at half
 * opacity.
 */
const HALF_ORANGE: Bitmap = { width: 1, height: 1, scale: 1, pixels: Uint8Array.of(0, 64, 128, 128) }
/**
 * `exec` puts Node in the place of the shell, so the input, output and exit that the menu bar
 * watches are those of the fixture itself.
 */
const MENU_BAR = `exec '${process.execPath}' '${join(projectDir, 'test/fixtures/desktop/mac-menu-bar.mjs')}' "$@"`
const app = { name: 'Quorvel Desktop', getFolder: () => join(projectDir, 'resources') }

test('the icon in the menu bar opens the menu of that moment, and hears of sleep and of the end of the session, also after its program died', async () => {
  // The first run leaves a file and fails, and later runs find the file and go on. Nothing below
  // can happen unless the program is started a second time.
  const diesOnce = 'died="$(dirname "$0")/died"; [ -f "$died" ] || { touch "$died"; exit 1; }'
  installPrograms({ osascript: `${diesOnce}\n${MENU_BAR}` }, { CHOICE: 'Réunion' })
  const [choose, suspend, endSession] = [vi.fn(), vi.fn(), vi.fn()]
  const services = createMacServices(app, endSession)
  onTestFinished(services.dispose)
  // No program runs yet. The menu bar keeps the icon and sends it at every start, so the second
  // program gets it as well.
  const tray = services.tray.create(HALF_ORANGE)
  // The tray has no menu before this event, so `choose` can be reached only if the entries are
  // taken after it.
  tray.on('menu-will-show', () => {
    tray.setMenu([
      { label: 'Up next', enabled: false },
      { type: 'separator' },
      { label: 'More', submenu: [{ label: 'Réunion', click: choose }] },
    ])
  })
  services.power.on('suspend', suspend)
  await services.start({})
  expect(services.supports('tray')).toBe(true)
  await waitUntil('all of it', () => [choose, suspend, endSession].every(({ mock }) => mock.calls.length > 0))
})

test('global shortcuts still come after the program that waits for them has died', async () => {
  const keyProgram = join(temporaryFolder(), 'keys.cjs')
  // Each has "ours" for every shortcut. The first then dies, and the second hears the last one.
  const script = `const { existsSync, writeFileSync } = require('node:fs')
    const keys = process.argv.slice(2)
    for (const key of keys) console.log('ours')
    if (keys.length === 2 && existsSync(__filename + '.died')) console.log(1)
    else if (keys.length === 2) setTimeout(() => process.exit(writeFileSync(__filename + '.died', '')), 100)
    process.stdin.resume()`
  writeFileSync(keyProgram, script)
  const { shortcuts } = createMacServices(app, undefined, keyProgram)
  onTestFinished(() => shortcuts.unregisterAll())
  const [first, second] = [vi.fn(), vi.fn()]
  expect(await shortcuts.register('CommandOrControl+Shift+R', first)).toBe(true)
  // With two keys the first run dies after 100 ms. That leaves `register` time to keep the new
  // list, without which the death would not lead to a restart. The next run prints 1, the position
  // of the second shortcut.
  expect(await shortcuts.register('CommandOrControl+Shift+M', second)).toBe(true)
  await waitUntil('a press', () => second.mock.calls.length > 0)
  expect(first).not.toHaveBeenCalled()
})

test('the key for secrets is in the keychain, and never in the arguments of a program', async () => {
  // While there is no file `key`, the search exits with a failure, which makes `readKeys` create
  // one. With `-i` the command comes by input, and `sed` cuts the key out of its last pair of
  // quotes.
  const folder = installPrograms({
    security: `cd "$(dirname "$0")"
      echo "$@" >> calls
      if [ "$1" = -i ]; then sed 's/.*-w "\\(.*\\)"/\\1/' > key; else [ -f key ] && cat key; fi`,
  })
  const { text } = await (async () => {
    const sealed = await createMacServices(app).secrets.encrypt('tökén')
    // New services have to find the key in the keychain again, or they could not open what the
    // first ones sealed.
    return createMacServices(app).secrets.decrypt(sealed)
  })()
  expect(text).toBe('tökén')
  const find = 'find-generic-password -s Quorvel Desktop -a storage-key -w'
  // Encrypting searches in vain, adds a key by `-i` and searches again; decrypting needs one
  // search. The line for `-i` holds nothing else, so the key was not among the arguments.
  expect(readFileSync(join(folder, 'calls'), 'utf8').trim().split('\n')).toEqual([find, '-i', find, find])
})

test('a notification keeps its text apart from the script, and has a sound unless it is silent', async () => {
  const folder = installPrograms({ osascript: 'printf "%s\\n" "$@" > "$(dirname "$0")/shown"' })
  const { notifications } = createMacServices(app)
  const shown = () => readFileSync(join(folder, 'shown'), 'utf8')
  // Inside the script this text would end the string and run a command. As an argument after `--`
  // it arrives unchanged.
  await notifications.show({ title: 'Saved', body: '" & (do shell script "x")' })
  expect(shown()).toMatch(/ sound name "Ping"\nend run\n--\nSaved\n" & \(do shell script "x"\)\n$/)
  await notifications.show({ title: 'Saved', body: 'Stand-up', silent: true })
  expect(shown()).toMatch(/ with title theTitle\nend run\n--\nSaved\nStand-up\n$/)
})
