/*
 * Checks how addresses and files are handed to other programs, with real processes instead of
 * mocks. `setUp` writes small scripts into a temporary folder that is the whole `PATH`, so a
 * program left out of `endings` counts as not installed. Each script notes its arguments, one on a
 * line, and the tests compare those with what was asked for.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Platform } from '@shared/launch-values'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'
import { createOutside } from './outside'

/** Programs that note their arguments and then do as `endings` says. */
function setUp(
  endings: { [Program in 'xdg-open' | 'explorer.exe' | 'browser']?: string },
  platform: Platform = 'linux',
) {
  const folder = temporaryFolder()
  for (const [name, ending] of Object.entries(endings)) {
    // The note is written before the ending runs, so it exists even for a program that fails or
    // stays. `printf` is built into the shell, which matters as `PATH` has no system folders.
    writeFileSync(join(folder, name), `#!/bin/sh\nprintf '%s\\n' "$@" > "$0.args"\n${ending}\n`, { mode: 0o755 })
  }
  const outside = createOutside({
    platform,
    environment: { PATH: folder },
    sessionBus: Promise.resolve(null),
    getBrowserPath: () => join(folder, 'browser'),
  })
  const argumentsOf = (name: string) => {
    // Without this file the program was not run, which `null` keeps apart from a run with an empty
    // argument.
    const file = join(folder, `${name}.args`)
    return existsSync(file) ? readFileSync(file, 'utf8').trimEnd().split('\n') : null
  }
  return { outside, argumentsOf }
}

test('the opener gets one argument that no shell has read and that is never a switch', async () => {
  const { outside, argumentsOf } = setUp({ 'xdg-open': 'exit 0' })
  await outside.openUrl('https://example.com/?a=$(id)&b=;ls')
  expect(argumentsOf('xdg-open')).toEqual(['https://example.com/?a=$(id)&b=;ls'])
  // The relative name is made absolute, so it starts with a slash and can't be read as an option.
  await outside.openPath('--my notes.txt')
  expect(argumentsOf('xdg-open')).toEqual([join(process.cwd(), '--my notes.txt')])
  // The opener has no way here to select a file, so it gets the folder around it.
  await outside.showItemInFolder('/home/ada/My notes/plan.pdf')
  expect(argumentsOf('xdg-open')).toEqual(['/home/ada/My notes'])
})

test('Windows opens files by its file manager, which reports a failure that is none', async () => {
  const { outside, argumentsOf } = setUp({ 'explorer.exe': 'exit 1' }, 'win32')
  await outside.showItemInFolder("/Ada's notes & more/plan.pdf")
  // The quotes are part of the argument and stand around the path alone, after `/select,`. The
  // exit code of 1 must not reject the call.
  expect(argumentsOf('explorer.exe')).toEqual([`/select,"/Ada's notes & more/plan.pdf"`])
  await outside.openPath('/Łukasz & more')
  expect(argumentsOf('explorer.exe')).toEqual(['"/Łukasz & more"'])
})

test('an opener that stays is not waited for', async () => {
  // The loop ends once the script's own file is gone, so the process doesn't outlive its folder.
  // An empty ending for the browser would show whether the wait was mistaken for a failure.
  const { outside, argumentsOf } = setUp({ 'xdg-open': 'while [ -e "$0" ]; do /bin/sleep 0.1; done', browser: '' })
  await outside.openUrl('https://example.com/')
  expect(argumentsOf('browser')).toBeNull()
})

test.each([
  { opener: 'missing', endings: { browser: '' } },
  { opener: 'failing', endings: { browser: '', 'xdg-open': 'exit 3' } },
])('with a $opener opener a web address goes to the browser, and anything else fails', async ({ endings }) => {
  const { outside, argumentsOf } = setUp(endings)
  // Only web addresses have the browser to fall back on. For this one the error names the opener,
  // whether it is missing or exits with 3.
  await expect(outside.openUrl('mailto:ada@example.com')).rejects.toThrow('xdg-open')
  await outside.openUrl('https://example.com/')
  // The browser may get this switch besides the address, and the test holds with or without it.
  expect(argumentsOf('browser')?.filter((argument) => argument !== '--no-sandbox')).toEqual(['https://example.com/'])
})
