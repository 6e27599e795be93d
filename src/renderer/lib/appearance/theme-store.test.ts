/*
 * Tests the theme store against an emulated system theme and a fake desktop. The store and its
 * listeners live as long as the page, so the mode carries over between tests and each one sets
 * what it needs.
 */
import { settings } from '@bridge/namespaces/settings'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { beforeEach, expect, test } from 'vitest'
import { cdp } from 'vitest/browser'
import { useThemeStore } from './theme-store'

const { initialize, setMode } = useThemeStore.getState()
const marks = () => [
  useThemeStore.getState().resolvedTheme,
  document.documentElement.className,
  document.documentElement.dataset.theme,
]
const DARK = ['dark', 'dark-theme', 'dark']
const LIGHT = ['light', 'light-theme', 'light']

/**
 * Two animation frames give the page time to deliver the media query's change event before the
 * marks are read.
 */
async function setSystemTheme(value: 'light' | 'dark') {
  await cdp().send('Emulation.setEmulatedMedia', { features: [{ name: 'prefers-color-scheme', value }] })
  await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))
}

beforeEach(async () => {
  // Repeated calls only apply the mode again; the listeners are added once.
  initialize()
  await setSystemTheme('light')
})

test('only the mode "system" follows the system', async () => {
  await setMode('system')
  await setSystemTheme('dark')
  await expect.poll(marks).toEqual(DARK)

  await setMode('dark')
  await setSystemTheme('light')
  expect(marks()).toEqual(DARK)
  await setMode('system')
  expect(marks()).toEqual(LIGHT)
})

test('another window is followed, a damaged value is not, and a mode that cannot be stored is taken back', async () => {
  // 'purple' is not a mode, so the marks stay as 'dark' left them.
  for (const value of ['dark', 'purple']) fakeDesktop.push(settings.onSettingsChanged, { key: 'theme_mode', value })
  expect(marks()).toEqual(DARK)

  fakeDesktop.handle(settings.set, () => Promise.reject(new Error('disk full')))
  await expect(setMode('light')).rejects.toThrow('disk full')
  // The rollback has to reach the local copy too, or the next start would read 'light'.
  expect([...marks(), localStorage.getItem('theme_mode')]).toEqual([...DARK, 'dark'])
})
