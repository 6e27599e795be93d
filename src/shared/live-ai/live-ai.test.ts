/*
 * Feeds the live helpers the kinds of text that a small model returns, and compares what their
 * parsers and question builders make of it. The first groups cover finding JSON inside other text
 * and mending or dropping single entries. The rest cover the line between an empty answer and an
 * unusable one, the contents of the questions, and the plain-text answers for rewrites and titles.
 * The tests call pure functions with literal input, so no model runs and their order does not
 * matter.
 */
import { describe, expect, test } from 'vitest'
import { coverageMapHelper } from './coverage-map'
import { parseLocalCritiqueResponse } from './critique'
import { polishHelper, sanitizeLocalPolishOutput } from './polish'
import { buildLocalSpeakerHintsQuestion, parseLocalSpeakerHintsResponse } from './speaker-hints'
import { buildSuggestNamesPrompt, parseSuggestedNames } from './suggest-names'
import { buildLocalSuggestionsQuestion, parseLocalSuggestionsResponse } from './suggestions'
import { parseLocalWhyExtractionResponse, whyExtractionHelper } from './why-extraction'

/**
 * The text holds escaped quotes, a "{" inside a string and a backslash right before the closing
 * quote. A brace counter that ignored strings or escapes would end the object in the wrong place.
 */
const suggestion = { label: 'Ask', kind: 'question', text: 'A "quoted {" brace, and a \\' }
const envelope = JSON.stringify({ suggestions: [suggestion] })

// The cases need ever more tolerance: removing a fence, then cutting from the first "{" to the
// last "}", then counting braces. The last two defeat the outer cut, because prose braces fall
// inside it.
describe('finding the JSON', () => {
  test.each([
    ['alone', envelope],
    ['fenced', `\`\`\`json\n${envelope}\n\`\`\``],
    ['in a fence that was cut off', `~~~\n${envelope}`],
    ['after a preamble', `Sure! Here it is: ${envelope}`],
    ['before braces in prose', `${envelope} Note: { I added a few }`],
    ['after stray braces', `} For example {something incomplete ${envelope}`],
  ])('%s', (_, raw) => {
    expect(parseLocalSuggestionsResponse(raw)).toEqual({ suggestions: [suggestion] })
  })

  // Cutting two characters removes "]}" but leaves the inner suggestion object complete. It parses
  // by itself, yet it has no `suggestions` list and must not pass for the answer.
  test.each([undefined, '', 'null', 'I cannot do that.', '<b>{</b>', '{"suggestions":"oops"}', envelope.slice(0, -2)])(
    'none in %j',
    (raw) => expect(parseLocalSuggestionsResponse(raw)).toEqual({ suggestions: [] }),
  )
})

describe('bad entries are dropped or mended one by one', () => {
  test('suggestions', () => {
    // Of the six entries, null and the one without a text are dropped and take no place. The first
    // three of the remaining four are expected back, with "Question" in lower case and an unknown
    // or missing kind turned into "note".
    const kinds = ['Question', 'idea', undefined, 'action'].map((kind) => ({ label: 'a', text: 'b', kind }))
    const { suggestions } = parseLocalSuggestionsResponse(
      JSON.stringify({ suggestions: [null, { label: 'a' }, ...kinds] }),
    )
    expect(suggestions.map(({ kind }) => kind)).toEqual(['question', 'note', 'note'])
  })

  test('critique', () => {
    // `ownership` is missing and `balance` is a string, so both become 50. The blank and the
    // number leave the feedback before it is cut, so "a" to "d" remain and "e" is the fifth.
    const card = {
      scores: { clarity: 150, focus: -3, balance: '80' },
      headline: ' Good ',
      feedback: [' ', 1, ...'abcde'],
    }
    expect(parseLocalCritiqueResponse(JSON.stringify(card))).toEqual({
      scores: { clarity: 100, ownership: 50, focus: 0, balance: 50 },
      headline: 'Good',
      feedback: [...'abcd'],
    })
    expect(parseLocalCritiqueResponse(JSON.stringify({ ...card, feedback: [] }))).toBeNull()
  })

  test('speaker hints', () => {
    // The word "NULL" counts as no name, 1.7 is clamped to 1, and a confidence given as a string
    // becomes 0. The entry without a `rawLabel` is dropped, since nothing says whose name it is.
    const mappings = [
      { rawLabel: 'A', suggestedName: 'NULL', confidence: 1.7 },
      { rawLabel: 'B', suggestedName: 'Ana', confidence: '0.9', evidence: '' },
      { suggestedName: 'Tom' },
    ]
    expect(parseLocalSpeakerHintsResponse(JSON.stringify({ mappings })).mappings).toEqual([
      { rawLabel: 'A', suggestedName: null, confidence: 1, evidence: null },
      { rawLabel: 'B', suggestedName: 'Ana', confidence: 0, evidence: null },
    ])
  })

  test('decisions', () => {
    // "Oak" has no reason and is dropped, while a `who` of the wrong type only becomes null.
    const raw = '{"decisions":[{"what":"Larch","why":"It lasts","who":3},{"what":"Oak"}],"disagreements":"none"}'
    expect(parseLocalWhyExtractionResponse(raw)).toEqual({
      decisions: [{ what: 'Larch', why: 'It lasts', who: null, alternatives: null }],
      disagreements: [],
    })
  })
})

test('finding nothing differs from nonsense', () => {
  // The coverage parser takes only the text, so these values do not affect its result.
  const request = { transcriptText: 'Hello', userNotes: '' }
  expect(coverageMapHelper.read('{"topics":[]}', request)).toEqual({ topics: [] })
  expect(coverageMapHelper.read('{"topics":"none"}', request)).toBeNull()
  expect(whyExtractionHelper.read('{"decisions":[]}', request)).toEqual({ decisions: [], disagreements: [] })
  expect(whyExtractionHelper.read('{"foo":"bar"}', request)).toBeNull()
})

test('a question holds what is known, and of the notes only the headings', () => {
  expect(
    buildLocalSuggestionsQuestion({ meetingTitle: ' ', attendees: ['Ana', 'Tom'], userNotes: ' # One\ntext\n## Two' }),
  ).toBe(
    "**Attendees:** Ana, Tom\n\n**User's Notes:**\n```\n# One\n## Two\n```\n\nProduce exactly 3 suggestions from the transcript above. Output JSON only.",
  )
  // With nothing to list, not even an empty bullet may remain.
  expect(buildLocalSpeakerHintsQuestion([])).not.toContain('- ')
})

test('a later scan names the last five topics, and a long transcript loses its middle', () => {
  // The text has 60,011 characters, far above the roughly 16,000 that are kept: 4,000 from the
  // start and 12,000 from the end. Both "first" and "last" therefore survive.
  const transcriptText = `first ${'x'.repeat(60_000)} last`
  const { question, transcript } = coverageMapHelper.prompt({
    transcriptText,
    userNotes: '',
    priorTopics: [...'abcdef'],
  })
  expect(question).toContain('**Previously identified topics:** b, c, d, e, f\n')
  expect(question).toContain('(empty)')
  expect(transcript).toMatch(/^first x+\s+\[\.\.\.middle of meeting omitted for brevity\.\.\.\]\s+x+ last$/)
})

// A fence goes only when it wraps the whole answer, so the code block inside the notes stays. The
// fifth case starts like a preamble but is the notes' own first line.
test.each([
  ['```markdown\n# Notes\n```', '# Notes'],
  ['# Notes\n```\ncode\n```', '# Notes\n```\ncode\n```'],
  ['Here is the polished version:\n\n# Notes', '# Notes'],
  ['Okay!\n# Notes', '# Notes'],
  ["Polished notes from yesterday's meeting\n- one", "Polished notes from yesterday's meeting\n- one"],
  [null, ''],
])('the rewrite %j', (raw, cleaned) => {
  expect(sanitizeLocalPolishOutput(raw)).toBe(cleaned)
})

test('a rewrite that lost most of the notes is refused', () => {
  // Against 100 characters of notes, 20 are refused and 30 accepted. The limit lies somewhere
  // between and is not pinned here.
  const request = { notes: 'n'.repeat(100), style: 'tighter' } as const
  expect([20, 30].map((length) => polishHelper.read('x'.repeat(length), request) !== null)).toEqual([false, true])
})

test('titles are read from a chatty answer, without the one that the recording has', () => {
  // The second title differs from the recording's only in case and a full stop, and the third
  // repeats the first in lower case. The rule "---" is no title, and the last line exceeds the
  // three that are returned. The brackets around 予算 stay because they do not enclose the whole
  // title.
  const answer = `<think>Titles? "Weekly review"?</think>
Here are three titles:
1. **"Larch for the railing"**
2. Weekly Review.
- larch for the railing
---
3) 「予算」の見直し。
4. Lamps and the ferry
5. One too many`
  expect(parseSuggestedNames(answer, 'Weekly review')).toEqual([
    'Larch for the railing',
    '「予算」の見直し',
    'Lamps and the ferry',
  ])
  expect(buildSuggestNamesPrompt(' ')).not.toContain('called')
})
