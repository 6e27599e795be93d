/*
 * Tests the cropper at two levels. The table checks the arithmetic of `dragCrop` for single drags,
 * without rendering anything. The last test goes through the component in a real browser, from key
 * presses to the pixels of the resulting PNG, so it also covers the conversion between frame and
 * canvas.
 */
import { render } from '@test/pages/render'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { type DragMode, dragCrop } from './crop-rect'
import { ImageCropper } from './ImageCropper'

const IMAGE = { width: 400, height: 200 }
/**
 * Its right edge is at 200 and its bottom edge at 130.
 */
const RECT = { x: 100, y: 50, width: 100, height: 80 }

test.each<{ mode: DragMode; by: [number, number]; gives: number[]; why: string }>([
  { mode: 'w', by: [90, 0], gives: [180, 50, 20, 80], why: 'the right edge stays, and 20 pixels are left' },
  { mode: 'nw', by: [-500, -500], gives: [0, 0, 200, 130], why: 'a corner ends at the picture’s edge' },
  { mode: 'se', by: [30, 500], gives: [100, 50, 130, 150], why: 'a corner moves both of its edges' },
  { mode: 'n', by: [40, 10], gives: [100, 60, 100, 70], why: 'an edge moves one way only' },
  { mode: 'move', by: [900, -900], gives: [300, 0, 100, 80], why: 'the frame keeps its size' },
  { mode: 'create', by: [-60, -20], gives: [40, 30, 60, 20], why: 'a frame is drawn in any direction' },
])('$mode by $by: $why', ({ mode, by: [dx, dy], gives }) => {
  // The top left corner of `RECT`. The place matters only for 'create': from 100, 50 to 40, 30
  // gives a frame at 40, 30 of 60 by 20.
  const from = { x: 100, y: 50 }
  const { x, y, width, height } = dragCrop(mode, RECT, from, { x: from.x + dx, y: from.y + dy }, IMAGE)
  expect([x, y, width, height]).toEqual(gives)
})

/** Its left half is red, its right half blue. */
function twoColours(): string {
  const canvas = Object.assign(document.createElement('canvas'), IMAGE)
  const context = canvas.getContext('2d')
  for (const [colour, x] of [['#f00', 0] as const, ['#00f', 200] as const]) {
    if (context) context.fillStyle = colour
    context?.fillRect(x, 0, 200, 200)
  }
  return canvas.toDataURL()
}

/**
 * Red, green and blue of one pixel, decoded from the data URL; alpha is cut off.
 */
async function colourAt(dataUrl: string, x: number, y: number): Promise<number[]> {
  const picture = await createImageBitmap(await (await fetch(dataUrl)).blob())
  const context = new OffscreenCanvas(picture.width, picture.height).getContext('2d')
  context?.drawImage(picture, 0, 0)
  return [...(context?.getImageData(x, y, 1, 1).data.slice(0, 3) ?? [])]
}

test('the keyboard cuts a picture down to one colour', async () => {
  const onCrop = vi.fn()
  const size = { imageWidth: IMAGE.width, imageHeight: IMAGE.height }
  render(<ImageCropper {...size} imageSrc={twoColours()} onCrop={onCrop} onCancel={() => {}} />)
  // Key presses go to the element with the focus. This name is the one that `cropHandle` gives the
  // handle 'w'.
  page.getByRole('button', { name: 'Left edge' }).element().focus()
  // One key press held for 51 repeats, then released. At 4 pixels each, the left edge moves to
  // 204, just past the change of colour at 200, and 196 pixels remain, all blue.
  await userEvent.keyboard('{ArrowRight>51/}')
  await expect.element(page.getByRole('status')).toHaveTextContent('196 × 200 pixels')
  await page.getByRole('button', { name: 'Crop' }).click()

  const { dataUrl, ...cropped } = onCrop.mock.lastCall?.[0] ?? {}
  expect([cropped, await colourAt(dataUrl, 0, 0)]).toEqual([{ width: 196, height: 200 }, [0, 0, 255]])
})
