/*
 * Starts the application on a virtual display, signed out, and asks through the desktop API which
 * source a meeting would use and what the graphics card can encode.
 */
import { startVirtualDisplay } from '@test/fixtures/virtual-display'
import { expect, onTestFinished, test } from 'vitest'
import { launchApp } from '../support/launch-app'

test('a page learns what a meeting would record, and whether the graphics card can encode it', async () => {
  const display = await startVirtualDisplay()
  onTestFinished(display.stop)
  const { page } = await launchApp({ display })
  await page.locator('input[type=email]').waitFor()
  const resolve = () => page.evaluate(() => desktopAPI.recorder.resolveMeetingSource())

  expect(await resolve()).toMatchObject({ kind: 'screen', displayNumber: 1, source: { id: 'screen:0:0' } })

  // The application's own window poses as a meeting by its title, which must then win over the
  // whole screen found before.
  await page.evaluate(() => {
    document.title = 'Zoom Meeting'
  })
  await expect
    .poll(resolve)
    .toMatchObject({ kind: 'meeting-window', platform: 'zoom', source: { name: 'Zoom Meeting', display_id: '' } })

  // A busy browser may answer too late, and is asked again at the next capture.
  await expect
    .poll(() => page.evaluate(() => desktopAPI.system.getGpuCaptureHealth()))
    .toMatchObject({ videoEncode: expect.stringMatching(/abled|unavailable/), sampledWithWindow: true })
})
