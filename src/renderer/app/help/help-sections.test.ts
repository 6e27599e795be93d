/*
 * Checks which help an address gets, by the section key of the content found, with and without an
 * open meeting.
 */
import { expect, test } from 'vitest'
import { helpSectionFor } from './help-sections'

test.each([
  ['/transcript/local/7', '', 'transcripts'],
  ['/ask/prompts', '', 'prompts'],
  ['/ask/7', '', 'ai-chat'],
  ['/recover', '', 'help-center'],
  ['/settings', '?section=connected', 'integrations'],
  ['/settings', '?section=general', 'help-center'],
])('the help of %s%s', (path, search, expected) => {
  expect(helpSectionFor(path, search).content.sectionKey).toBe(expected)
})

// Both paths get the same open meeting, so the path alone makes the difference.
test('a meeting has its own help, but not on the pages beside it', () => {
  const keys = ['/record', '/ask'].map((path) => helpSectionFor(path, '', true).content.sectionKey)
  expect(keys).toEqual(['meeting-mode', 'ai-chat'])
})
