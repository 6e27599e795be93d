/*
 * Pins how the parts of a prompt become one text with headings and are read back, how typed words
 * enter the message, and how they are found in it again.
 */
import { expect, test } from 'vitest'
import { askedInMessage, buildRawTemplate, constructPromptFromTemplate, parseRawTemplate } from './prompt-template'

test('the parts of a prompt survive as one text', () => {
  const parts = { role: 'An editor.', task: 'Shorten it.\n- Keep names.', outputFormat: 'One line.' }
  // Building adds an Input section, which reading drops again, so the parts come back equal.
  expect(parseRawTemplate(buildRawTemplate(parts))).toEqual(parts)
  expect(buildRawTemplate({ task: 'Sum up.' })).toBe('## Task\nSum up.\n\n## Input\n{{INPUT}}')
})

// The last of two equal headings wins, an unknown heading ends the section before it, and text
// ahead of the first heading is lost.
test.each([
  ['## output   format\r\nA table.\r\n## Task\r\nSort.', { outputFormat: 'A table.', task: 'Sort.' }],
  ['Before\n## Task\nSort.\n## Notes\nGone.', { task: 'Sort.' }],
  ['## Task\nOld\n## Task\nNew', { task: 'New' }],
  ['## Role\n## Task\nSort.', { role: '', task: 'Sort.' }],
  ['  \n ', {}],
])('%j is read as its parts', (template, parts) => {
  expect(parseRawTemplate(template)).toEqual(parts)
})

// An input with `$&` or `$1` must not act as a replacement pattern.
test.each([
  ['Say {{INPUT}} and {{INPUT}}.', '$& 100 %', 'Say $& 100 % and $& 100 %.'],
  ['Sum up.', '$1', 'Sum up.\n\n$1'],
  ['Sum up.', '', 'Sum up.'],
])('%j takes %j letter for letter', (templateRaw, input, message) => {
  const prompt = {
    templateRaw,
    inputPlaceholder: '',
    task: '',
    role: null,
    context: null,
    outputFormat: null,
    constraints: null,
  }
  expect(constructPromptFromTemplate(prompt, input)).toBe(message)
})

// An empty Input falls back to the task; a message without that heading is returned whole.
test.each([
  ['What did we promise?', 'What did we promise?'],
  [
    '## Role\nA colleague.\n\n## Task\nName risks.\n\n## Input\nthe railing\nin May\n\n## Constraints\nFive.',
    'the railing\nin May',
  ],
  ['## Task\nName risks.\n\n## Input', 'Name risks.'],
  ['## Task\nName risks.\n\nthe railing', '## Task\nName risks.\n\nthe railing'],
])('%j asks %j', (message, asked) => {
  expect(askedInMessage(message)).toBe(asked)
})
