/*
 * Follows the choice of a source for a meeting on a fake desktop that gains a main window and then
 * meeting windows, so each step outranks the one before. Failures must end in null.
 */
import { setMainWindow } from '@main/window/main-window'
import { installFakeShell } from '@test/fixtures/shell'
import { expect, test, vi } from 'vitest'
import { resolveMeetingSource } from './meeting-screen-source'

function displayAt(id: string, x: number) {
  const bounds = { x, y: 0, width: 1920, height: 1080 }
  return { id, bounds, workArea: bounds }
}

test('picks the topmost meeting window, else the screen of the main window, else the first screen', async () => {
  const shell = installFakeShell()
  shell.setDisplays(displayAt('101', 0), displayAt('202', 1920))
  shell.capture.windows = [{ id: 7, title: 'Notes.txt - Notepad' }]
  expect(await resolveMeetingSource()).toMatchObject({ displayNumber: 1, source: { display_id: '101' } })

  const window = shell.openWindow()
  // Spans x from 1800 to 3000, with 120 pixels on the first display and 1080 on the second, so it
  // belongs to `202`, which is number 2.
  window.setBounds({ x: 1800, y: 0, width: 1200, height: 800 })
  setMainWindow(window)
  expect(await resolveMeetingSource()).toMatchObject({ displayNumber: 2, source: { display_id: '202' } })

  // Both titles match a meeting, and the earlier one in the list wins. The Notepad window before
  // them is passed over.
  shell.capture.windows.push({ id: 8, title: 'Zoom Meeting' }, { id: 9, title: 'Meet - abc-defg-hij' })
  expect(await resolveMeetingSource()).toEqual({
    kind: 'meeting-window',
    platform: 'zoom',
    source: { id: 'window:8:0', name: 'Zoom Meeting', display_id: '' },
  })
})

test('returns null when there is no screen, or the listing fails', async () => {
  const listSources = vi.spyOn(installFakeShell().capture, 'listSources')
  listSources.mockResolvedValue([])
  expect(await resolveMeetingSource()).toBeNull()
  listSources.mockRejectedValue(new Error('The X server is gone'))
  expect(await resolveMeetingSource()).toBeNull()
})
