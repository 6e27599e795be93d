/*
 * Checks that notes with pictures become a JSON body that stays within a byte limit. Each case has
 * one picture twice, once stored in the cloud and once pasted as a data URL, and both must end up
 * treated alike. The cases run from sending them unchanged to leaving them out, with the notice
 * that the person then sees.
 */
import { readAsDataUrl } from '@renderer/lib/data-url'
import { fakeCloud } from '@test/pages/fake-cloud'
import { watchToasts } from '@test/pages/toasts'
import { expect, test } from 'vitest'
import { jsonWithPictures } from './notes-body'

const KIB = 1024

/** Like a photo, it can be made much smaller. */
async function drawNoise(width: number, height: number): Promise<{ file: Blob; picture: string }> {
  const canvas = new OffscreenCanvas(width, height)
  const pixels = new ImageData(width, height)
  // `getRandomValues` refuses more than 65,536 bytes at a time. The 640,000 bytes of a 400 by 400
  // picture take ten rounds, and `subarray` cuts the last one short.
  for (let start = 0; start < pixels.data.length; start += 65_536) {
    crypto.getRandomValues(pixels.data.subarray(start, start + 65_536))
  }
  canvas.getContext('2d')?.putImageData(pixels, 0, 0)
  const file = await canvas.convertToBlob({ type: 'image/png' })
  return { file, picture: await readAsDataUrl(file) }
}

// Noise hardly shrinks as PNG, so the size in pixels decides which case is met: 400 by 400 is
// about 640,000 bytes before base64 adds a third, and it is sent twice.
test.each([
  { what: 'go as they are where they fit', size: [100, 100], limit: 500 * KIB, type: 'png', toast: null },
  { what: 'are made smaller', size: [400, 400], limit: 900 * KIB, type: 'webp', toast: 'are smaller' },
  { what: 'are scaled down', size: [4000, 60], limit: 400 * KIB, type: 'webp', toast: 'are smaller' },
  { what: 'stay out where nothing helps', size: [400, 400], limit: KIB, type: null, toast: 'are not in the cloud' },
])('the pictures of notes $what', async ({ size: [width = 0, height = 0], limit, type, toast }) => {
  const cloud = fakeCloud()
  const { file, picture } = await drawNoise(width, height)
  // The stored picture can be fetched as a data URL in text or as the file itself.
  cloud.answer('GET /media/note-picture/1', ({ url }) => new Response(url.endsWith('?as=text') ? picture : file))
  const toasts = watchToasts()
  const notes = `# Plan\n\n![stored](/media/note-picture/1)\n\n![pasted](${picture})\n\nAgreed.`
  const body = await jsonWithPictures({ notes }, limit)
  // A Blob counts bytes, where the length of a string would count UTF-16 units.
  expect(new Blob([body]).size).toBeLessThanOrEqual(limit)
  // Cuts the picture data away, so that what remains shows the type each picture was sent as.
  const sent = JSON.parse(await new Response(body).text()).notes.replace(/;base64,[^)]+/g, '')
  const pictures = type
    ? `![stored](data:image/${type})\n\n![pasted](data:image/${type})`
    : '[screenshot]\n\n[screenshot]'
  expect(sent).toBe(`# Plan\n\n${pictures}\n\nAgreed.`)
  expect(toasts()).toEqual(toast ? [expect.stringContaining(toast)] : [])
})
