import { fakeDesktop } from '@test/pages/fake-desktop'
import { expect, test } from 'vitest'
import { useThemeStore } from './theme-store'

const shownTheme = () => document.documentElement.dataset.theme

// The store starts once per page, so this test needs a file of its own.
test('a mode that local storage lost in a crash comes back from the main process', async () => {
  fakeDesktop.settings.theme_mode = 'dark'
  useThemeStore.getState().initialize()
  expect(shownTheme()).toBe('light')
  await expect.poll(shownTheme).toBe('dark')
  expect(localStorage.getItem('theme_mode')).toBe('dark')
})
