/*
 * Presses keys in two windows of a fake shell, one opened before the menu is set and one after.
 * That covers both ways to a binding: `set` goes through the windows that exist, and the `created`
 * event brings in later ones.
 */
import { expect, test, vi } from 'vitest'
import { createFakeShell } from '../../fake'
import { MenuKeys } from './menu-keys'

test('the keys of the current menu work in old and new windows, while their item is enabled', () => {
  const shell = createFakeShell()
  const early = shell.openWindow()
  const menu = new MenuKeys('linux', shell.windows)
  const [replaced, back] = [vi.fn(), vi.fn()]
  const accelerator = 'CommandOrControl+['
  menu.set([{ accelerator, click: replaced }])
  menu.set([{ submenu: [{ id: 'back', accelerator, click: back }, { role: 'togglefullscreen' }, { role: 'copy' }] }])
  const late = shell.openWindow()

  for (const { page } of [early, late]) page.pressKeys({ key: '[', control: true })
  menu.setEnabled('back', false)
  early.page.pressKeys({ key: '[', control: true })
  // `replaced` stays at 0 because binding a window anew first undoes its old bindings. `back` has
  // the two presses from before it was disabled; the third one is dropped.
  expect([replaced.mock.calls.length, back.mock.calls.length]).toEqual([0, 2])

  late.page.pressKeys({ key: 'F11' })
  expect([early.isFullScreen(), late.isFullScreen()]).toEqual([false, true])
  expect(late.page.pressKeys({ key: 'c', control: true })).toBe(false)
})
