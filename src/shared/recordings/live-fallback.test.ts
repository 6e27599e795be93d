/*
 * Checks how a stored live preview is cleaned, down to null when nothing usable remains.
 */
import { expect, test } from 'vitest'
import { sanitizeLiveTranscriptFallback } from './live-fallback'

test('a live preview keeps its usable segments, in order', () => {
  const unusable = [{ start: -1, end: 2, text: 'early' }, { start: 1, end: 2, text: '  ' }, null]
  const segments = [{ start: 9, end: 4, text: ' second ' }, ...unusable, { start: 0, end: 1, text: 'first' }]
  // The second end, 4, lies before its start and is raised to 9, which then outlasts the given
  // duration of 5.
  expect(sanitizeLiveTranscriptFallback({ segments, durationSeconds: 5, language: ' ' })).toEqual({
    segments: [
      { start: 0, end: 1, text: 'first' },
      { start: 9, end: 9, text: 'second' },
    ],
    durationSeconds: 9,
    language: null,
  })
  expect(sanitizeLiveTranscriptFallback({ segments: unusable })).toBeNull()
})
