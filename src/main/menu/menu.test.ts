/*
 * Tests the menu and the recording shortcut against a fake shell, from the reports and clicks that
 * go in to the messages pushed to the page. Each test builds its own shell and main window through
 * setUpMenu. The main strings are shared by the whole module, so they are put back when a test
 * ends.
 */
import { nav, routeListeners } from '@bridge/namespaces/nav'
import { hotkeyToggleRecording } from '@bridge/namespaces/tray'
import { setMainStrings } from '@main/strings'
import { getMainWindow, setMainWindow } from '@main/window/main-window'
import { serveRoutes } from '@main/window/routes'
import { RECORDING_HOTKEY } from '@shared/recordings/hotkey'
import type { MenuItem, ShellApp } from '@shell/api'
import { installFakeShell } from '@test/fixtures/shell'
import { expect, onTestFinished, test, vi } from 'vitest'
import { installApplicationMenu, registerRecordingShortcut } from '.'
import { APP_MENU_BACK_ID, APP_MENU_FORWARD_ID } from './template'

function setUpMenu(build: Partial<ShellApp>) {
  const shell = installFakeShell()
  const window = shell.openWindow()
  // The platform and build must be in place before the menu is installed, which reads them once to
  // choose its template.
  Object.assign(shell.app, build)
  setMainWindow(window)
  installApplicationMenu()
  onTestFinished(() => setMainStrings({ locale: 'en', strings: {} }))
  return { shell, window, menu: shell.menu }
}

/**
 * Turns a menu into a list of names: the label, else the role, else a dash for a separator.
 */
const outline = (menu?: MenuItem) => menu?.submenu?.map(({ label, role }) => label ?? role ?? '-')

test('a shipped build for Linux has only the keys that cannot end a recording; a development run adds the developer tools', () => {
  // The last menu is View, and the developer tools come at its very end.
  expect(outline(setUpMenu({ isPackaged: false }).menu.items.at(-1))?.slice(-2)).toEqual([
    'togglefullscreen',
    'toggleDevTools',
  ])
  // There is no Record item here, because the shortcut was not registered and so could not be
  // refused.
  expect(setUpMenu({ isPackaged: true }).menu.items.map(outline)).toEqual([
    ['Quit'],
    ['undo', 'redo', '-', 'cut', 'copy', 'paste', 'selectAll'],
    ['resetZoom', 'zoomIn', 'zoomOut', '-', 'togglefullscreen'],
  ])
})

test('the menu bar of macOS follows the language, and has no update check in a store build', () => {
  const { menu, window } = setUpMenu({ platform: 'darwin' })
  const strings = { menuSettings: 'Einstellungen', menuCheckUpdates: 'Nach Updates suchen', menuCopy: 'Kopieren' }
  // The language changes after the menu was installed, so the German labels below prove that it
  // was rebuilt.
  setMainStrings({ locale: 'de', strings })
  expect(outline(menu.items[0])).toContain('Nach Updates suchen…')
  expect(menu.find('Kopieren').role).toBe('copy')
  menu.click('Einstellungen…')
  expect(window.page.pushed(nav.onNavigateTo.channel)).toEqual([['/settings']])

  // The German strings still hold inside this test, so a menu with an update check would show
  // exactly this label.
  expect(outline(setUpMenu({ platform: 'darwin', isMacAppStore: true }).menu.items[0])).not.toContain(
    'Nach Updates suchen…',
  )
})

test('Back and Forward follow the history of the main window alone, also across a rebuild', async () => {
  const { shell, menu, window } = setUpMenu({ platform: 'darwin' })
  const { channel } = nav.reportHistoryState
  await window.page.call(channel, { canGoBack: true, canGoForward: false })
  // 'no' is not a boolean, so the report is refused whole and Forward stays disabled.
  await window.page.call(channel, { canGoBack: 'no', canGoForward: true })
  // This report is well formed but comes from a second window, so it must not disable Back or
  // enable Forward.
  await shell.openWindow().page.call(channel, { canGoBack: false, canGoForward: true })
  const clickBoth = () => [menu.click(APP_MENU_BACK_ID), menu.click(APP_MENU_FORWARD_ID)]

  clickBoth()
  setMainStrings({ locale: 'fr', strings: {} })
  clickBoth()
  // Two rounds of clicking both items push only 'back' twice: Forward was disabled in each, and
  // Back stayed enabled after the rebuild.
  expect(window.page.pushed(nav.onHistoryStep.channel)).toEqual([['back'], ['back']])
})

test('the global shortcut shows the window before it toggles, and where there is none our own windows have its keys', async () => {
  const { shell, window } = setUpMenu({})
  serveRoutes(getMainWindow)
  await window.page.call(routeListeners.subscribe.channel)
  const toggles = () => window.page.pushed(hotkeyToggleRecording.channel).length
  const togglesWhenShown: number[] = []
  window.hide()
  // Notes how many toggles had been pushed at the moment the window appeared.
  window.on('show', () => togglesWhenShown.push(toggles()))
  registerRecordingShortcut()
  shell.shortcuts.press(RECORDING_HOTKEY)
  // The window was shown once, when no toggle had been pushed yet, and one followed.
  expect([togglesWhenShown, toggles()]).toEqual([[0], 1])

  const warn = vi.spyOn(console, 'warn')
  // From here on registering is refused, which leads to the Record item in the menu.
  shell.setSupported('global-shortcuts', false)
  registerRecordingShortcut()
  // Registration runs in the background, so the test waits for the warning before it looks for the
  // item.
  await expect.poll(() => warn).toHaveBeenCalledWith(expect.stringContaining('could not be registered'))
  shell.menu.click('Record')
  // One toggle came from the shortcut and the second from the menu item.
  expect(toggles()).toBe(2)
})
