import { expect, test } from 'vitest'
import { helpSectionFor } from './help-sections'

test.each([
  ['/transcript/local/7', '', 'helpTranscriptsWhatItDoes'],
  ['/ask/prompts', '', 'helpPromptsWhatItDoes'],
  ['/ask/7', '', 'helpAiChatWhatItDoes'],
  ['/recover', '', 'helpCenterWhatItDoes'],
  ['/settings', '?section=connected', 'helpIntegrationsWhatItDoes'],
  ['/settings', '?section=general', 'helpCenterWhatItDoes'],
])('the help of %s%s', (path, search, expected) => {
  expect(helpSectionFor(path, search).content.whatItDoes).toBe(expected)
})
