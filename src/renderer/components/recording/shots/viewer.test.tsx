/*
 * Tests the arithmetic of zoom and thumbnails on plain numbers, and the screenshot viewer in a
 * browser page. open() fills the store with two screenshots and shows the first; the tests then
 * use keys and buttons and compare the store with the calls that reached the fake bridge.
 */
import { recorder } from '@bridge/namespaces/recorder'
import { type ScreenshotItem, useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { thumbnailSize } from '@renderer/lib/screen/shots/thumbnail'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { render } from '@test/pages/render'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { ScreenshotViewer } from './ScreenshotViewer'
import { clampView, FIT_VIEW, zoomAbout } from './zoom'

const button = (name: string) => page.getByRole('button', { name, exact: true })
const shots = () => useScreenRecordingStore.getState().screenshots

/**
 * Draws a real picture, as the cropper needs one that can be loaded. Its 160 by 90 match the sizes
 * that open() puts into the store.
 */
function plainPicture(colour: string): string {
  const canvas = Object.assign(document.createElement('canvas'), { width: 160, height: 90 })
  const context = canvas.getContext('2d')
  if (context) context.fillStyle = colour
  context?.fillRect(0, 0, 160, 90)
  return canvas.toDataURL()
}

function open() {
  const shot = (id: string, timestamp: number, colour: string): ScreenshotItem => {
    return { id, timestamp, filePath: '', width: 160, height: 90, dataUrl: plainPicture(colour) }
  }
  useScreenRecordingStore.setState({ screenshots: [shot('a', 5000, 'red'), shot('b', 65_000, 'blue')] })
  onTestFinished(() => useScreenRecordingStore.setState({ screenshots: [] }))
  fakeDesktop.handle(recorder.updateScreenshotCrop, () => ({ success: true as const }))
  const onClose = vi.fn()
  render(<ScreenshotViewer sessionId="s1" screenshotId="a" onClose={onClose} />)
  return onClose
}

test('a picture zooms about a point, and never leaves its edges', () => {
  const box = { width: 960, height: 540 }
  // The middle stays where it is: 480 - 2 * 480 = -480, and 270 - 2 * 270 = -270.
  const twice = zoomAbout(FIT_VIEW, 2, { x: 480, y: 270 }, box)
  expect(twice).toEqual({ scale: 2, x: -480, y: -270 })
  // At scale 2 the picture is 1080 high, so it can move up by 540 at most. A positive x would
  // leave a gap at the left, and becomes 0.
  expect(clampView({ scale: 2, x: 100, y: -9999 }, box)).toEqual({ scale: 2, x: 0, y: -540 })
  // 2 * 0.1 would be 0.2, but the scale stops at 1, and with it the offsets return to 0.
  expect(zoomAbout(twice, 0.1, { x: 0, y: 0 }, box)).toEqual(FIT_VIEW)
})

test('a thumbnail is never larger than its picture', () => {
  // 1600 by 900 shrinks by 5 to 320 by 180. The small picture keeps its size, and one without a
  // size gets 320 by 180.
  const sizes = [
    [1600, 900],
    [100, 50],
    [0, 0],
  ].map(([width = 0, height = 0]) => thumbnailSize(width, height, 320))
  expect(sizes).toEqual([
    { width: 320, height: 180 },
    { width: 100, height: 50 },
    { width: 320, height: 180 },
  ])
})

test('the keyboard leads through the screenshots, and deletes one after a question', async () => {
  const onClose = open()
  fakeDesktop.handle(recorder.deleteScreenshot, () => {})
  await userEvent.keyboard('{ArrowRight}')
  await expect.element(page.getByText('2 of 2')).toBeVisible()
  await userEvent.keyboard('{Delete}')
  // The question opens with the focus on Cancel, so an Enter pressed by mistake deletes nothing.
  await expect.element(button('Cancel')).toHaveFocus()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  await expect.element(page.getByText('1 of 1')).toBeVisible()
  // After the last one was deleted, the viewer stays open on the one before it.
  expect([fakeDesktop.callsOf(recorder.deleteScreenshot), shots().map(({ id }) => id)]).toEqual([[['s1', 'b']], ['a']])
  expect(onClose).not.toHaveBeenCalled()
})

test('a crop is undone: the first one from the uncropped picture, a second one from the first', async () => {
  open()
  const whole = shots()[0]?.dataUrl ?? ''
  fakeDesktop.handle(recorder.resetScreenshotCrop, () => ({
    success: true as const,
    dataUrl: whole,
    width: 160,
    height: 90,
  }))
  // Opens the cropper, moves one edge by keyboard and confirms. The second button named Crop is
  // the one in the cropper, and undo can be used again once the crop is stored.
  const crop = async (edge: string, key: string) => {
    await button('Crop').click()
    await expect.element(button(edge)).toBeVisible()
    button(edge).element().focus()
    await userEvent.keyboard(key)
    await button('Crop').click()
    await expect.element(button('Undo crop')).toBeEnabled()
  }

  // Twenty steps take the width from 160 to 120, so a step is 2 pixels here. Below, twenty steps
  // of 1 pixel take the height from 90 to 70.
  await crop('Right edge', '{ArrowLeft>20/}')
  expect(shots()[0]).toMatchObject({ width: 120, isCropped: true })
  await crop('Bottom edge', '{ArrowUp>20/}')
  expect(shots()[0]).toMatchObject({ width: 120, height: 70 })
  await button('Undo crop').click()
  await expect.poll(() => shots()[0]).toMatchObject({ width: 120, height: 90, isCropped: true })
  // The undone crop was the second, so the picture is still a cropped one. The bridge must not be
  // asked for the uncropped picture.
  expect(fakeDesktop.callsOf(recorder.resetScreenshotCrop)).toEqual([])

  await button('Crop').click()
  // Escape ends the cropping alone: the count of the viewer shows again.
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByText('1 of 2')).toBeVisible()
})
