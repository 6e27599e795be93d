import { expect, test } from 'vitest'
import { relativeTime } from './files/relative-time'
import { linkImportFilename, linkImportTitle } from './link/names'

test.each([
  ['A | B: C', 'A - B C.mp3'],
  ['  Why\n bridges\thum... ', 'Why bridges hum.mp3'],
  ['\u0001\u0002', 'audio.mp3'],
  ['Unknown', 'audio.mp3'],
  ['👩‍🚀'.repeat(60), `${'👩‍🚀'.repeat(40)}.mp3`],
])('the file of a link titled %j', (title, name) => {
  expect(linkImportFilename(title)).toBe(name)
})

test('a title keeps its signs, and is left out when it says nothing', () => {
  expect(['A | B: C', ' ', 'N/A', undefined].map(linkImportTitle)).toEqual([
    'A | B: C',
    undefined,
    undefined,
    undefined,
  ])
})

test.each([
  [-1, 'just now'],
  [59, 'less than a minute ago'],
  [7.9 * 60, '7 minutes ago'],
  [90 * 60, '1 hour ago'],
  [49 * 3600, '2 days ago'],
])('an upload %i seconds ago', (seconds, words) => {
  const now = Date.now()
  expect(relativeTime(new Date(now - seconds * 1000).toISOString(), 'en', now)).toBe(words)
  expect(relativeTime('soon', 'en', now)).toBe('')
})
