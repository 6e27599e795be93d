/*
 * Checks that a snapped column stays inside a work area that begins at x 100.
 */
import { installFakeShell } from '@test/fixtures/shell'
import { expect, test, vi } from 'vitest'
import { snapWindow } from './serve'

// Second row: a third of 1440 is 480, raised to 640; the offset 960 is cut to 800, giving x 900.
test.each([
  { position: 'right-third', screenWidth: 2400, x: 1700, width: 800 },
  { position: 'right-third', screenWidth: 1440, x: 900, width: 640 },
  { position: 'left-third', screenWidth: 1440, x: 100, width: 640 },
  { position: 'right-half', screenWidth: 1024, x: 484, width: 640 },
] as const)('$position of $screenWidth px stays on the screen', ({ position, screenWidth, x, width }) => {
  const shell = installFakeShell()
  const workArea = { x: 100, y: 30, width: screenWidth, height: 870 }
  vi.spyOn(shell.displays, 'nearest').mockReturnValue({ ...shell.displays.nearest(workArea), workArea })
  const window = shell.openWindow()
  snapWindow(window, position)
  expect(window.getBounds()).toEqual({ x, y: 30, width, height: 870 })
  // Clears the bounds that `snapWindow` remembers between calls, so no row inherits them.
  snapWindow(window, 'restore')
})
