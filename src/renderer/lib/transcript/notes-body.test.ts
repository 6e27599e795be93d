import { fakeCloud } from '@test/pages/fake-cloud'
import { watchToasts } from '@test/pages/toasts'
import { expect, test } from 'vitest'
import { jsonWithPictures } from './notes-body'

const KIB = 1024

/** Like a photo, it can be made much smaller. */
function drawNoise(width: number, height: number): string {
  const canvas = document.createElement('canvas')
  canvas.width = width
  canvas.height = height
  const context = canvas.getContext('2d')
  const pixels = new ImageData(width, height)
  for (let start = 0; start < pixels.data.length; start += 65_536) {
    crypto.getRandomValues(pixels.data.subarray(start, start + 65_536))
  }
  context?.putImageData(pixels, 0, 0)
  return canvas.toDataURL('image/png')
}

test.each([
  { what: 'go as they are where they fit', size: [100, 100], limit: 500 * KIB, type: 'png', toast: null },
  { what: 'are made smaller', size: [400, 400], limit: 500 * KIB, type: 'jpeg', toast: 'are smaller' },
  { what: 'are scaled down', size: [4000, 60], limit: 400 * KIB, type: 'jpeg', toast: 'are smaller' },
  { what: 'stay out where nothing helps', size: [400, 400], limit: KIB, type: null, toast: 'are not in the cloud' },
])('the pictures of notes $what', async ({ size: [width = 0, height = 0], limit, type, toast }) => {
  const cloud = fakeCloud()
  const picture = drawNoise(width, height)
  cloud.answer('GET /media/note-picture/1?as=text', () => new Response(picture))
  const toasts = watchToasts()
  const notes = `# Plan\n\n![stored](/media/note-picture/1)\n\n![pasted](${picture})\n\nAgreed.`
  const body = await jsonWithPictures({ notes }, limit)
  expect(new Blob([body]).size).toBeLessThanOrEqual(limit)
  const sent = JSON.parse(await new Response(body).text()).notes.replace(/;base64,[^)]+/g, '')
  const pictures = type
    ? `![stored](data:image/${type})\n\n![pasted](data:image/${type})`
    : '[screenshot]\n\n[screenshot]'
  expect(sent).toBe(`# Plan\n\n${pictures}\n\nAgreed.`)
  expect(toasts()).toEqual(toast ? [expect.stringContaining(toast)] : [])
})
