/*
 * Builds a request from a small made-up recording, hands a model's answer to the parser together
 * with that same request, and checks which names survive. Most cases change one field of a valid
 * proposal, so that a single rule decides the result. The later tests look at the request itself:
 * which guests and voices it names, and which turns fit a small budget.
 */
import { expect, test } from 'vitest'
import { buildLocalSuggestRequest, parseLocalSuggestions, type UnnamedRecording } from './name-speakers'

/**
 * The lines are ten seconds apart, so the second is at 0:10. Speaker C answers "Jonas" in the very
 * next turn. After "Ines" Speaker A comes first and Speaker D second, which lowers that proposal
 * to medium.
 */
const LINES = [
  ['Speaker A', 'Hello, I am Anna, and Marek’s slides are late.'],
  ['Speaker B', 'Thanks. Jonas, could you begin?'],
  ['Speaker C', 'Yes, gladly.'],
  ['Speaker B', 'And what does Ines think?'],
  ['Speaker A', 'Nothing yet.'],
  ['Speaker D', 'I like it.'],
] as const
const recording = (changes: Partial<UnnamedRecording> = {}): UnnamedRecording => ({
  segments: LINES.map(([speaker, text], index) => ({ speaker, text, start: index * 10_000 })),
  speakers: [],
  attendees: [],
  owner: null,
  ...changes,
})

/**
 * An empty string means that the answer was read but every name refused; null means that no answer
 * was found.
 */
function accepted(item: object, before = '', after = '') {
  const request = buildLocalSuggestRequest(recording())
  const answer = JSON.stringify({ suggestions: [{ confidence: 'high', ...item }] })
  const found = request && parseLocalSuggestions(before + answer + after, request)
  return found?.map(({ label, name, confidence }) => `${label} ${name} ${confidence}`).join() ?? null
}

/**
 * The bare "a" must match "Speaker A", and the result carries the transcript's spelling.
 */
const ANNA = { label: 'a', name: 'Anna', evidence: 'self', quote: 'I am Anna', at: '0:00' }
const JONAS = {
  label: 'Speaker C',
  name: 'Jonas',
  evidence: 'addressed',
  quote: 'Jonas, could you begin?',
  at: '[0:10]',
}

test.each([
  ['an introduction', ANNA, 'Speaker A Anna high'],
  ['an introduction by somebody else', { ...ANNA, label: 'B' }, ''],
  ['an answer to the name', JONAS, 'Speaker C Jonas high'],
  [
    'an answer after somebody else’s',
    { ...JONAS, label: 'Speaker D', name: 'Ines', quote: 'what does Ines think' },
    'Speaker D Ines medium',
  ],
  ['somebody who is talked about', { ...ANNA, name: 'Marek', quote: 'Marek’s slides are late' }, ''],
  ['a name that nobody said', { ...ANNA, name: 'Olga' }, ''],
  ['a quote that nobody said', { ...ANNA, quote: 'my friends call me something' }, ''],
  ['a placeholder', { ...ANNA, name: 'Speaker A' }, ''],
])('%s', (_, item, expected) => expect(accepted(item)).toBe(expected))

// The thoughts hold an unclosed brace and the prose another, so neither may be taken for the start
// of the answer.
test('an answer is found among thoughts, prose and fences, and one without JSON is of no use', () => {
  expect(accepted(ANNA, '<think>{"x"</think>Sure {: ```json\n', '\n```')).toBe('Speaker A Anna high')
  const request = buildLocalSuggestRequest(recording())
  expect(request && parseLocalSuggestions('I cannot tell.', request)).toBeNull()
})

test('the model reads the names of the guests, not their addresses', () => {
  const attendees = ['Anna Berg <anna@example.com>', 'jonas.weber@example.com', 'Harbour Room']
  const request = buildLocalSuggestRequest(recording({ attendees }))
  // The line breaks on both sides pin the whole line, so a room or an address after the names
  // would fail.
  expect(request?.question).toContain('\nCalendar attendees: Anna Berg, Jonas Weber\n')
})

test('only unnamed voices are asked about, each with its neighbours while there is room', () => {
  const named = ['A', 'B', 'C'].map((letter) => ({ label: `Speaker ${letter}`, displayName: `Person ${letter}` }))
  expect(buildLocalSuggestRequest(recording({ speakers: named }))?.unnamed).toEqual(['Speaker D'])
  const all = [...named, { label: 'Speaker D', displayName: 'Kim' }]
  expect(buildLocalSuggestRequest(recording({ speakers: all }))).toBeNull()
  // With times written as 0:40, the last two lines cost 31 and 29 characters including their line
  // breaks. Together that is 60 of 70, and Speaker D has no turn after the last one.
  const small = buildLocalSuggestRequest(recording({ speakers: named }), 70)
  expect(small?.turns.map(({ index }) => index)).toEqual([4, 5])
})
