import { expect, test } from 'vitest'
import { formatAttendeeDisplay } from './attendees'
import { formatDuration, formatSpeakerLabel } from './format'
import { buildTranscriptForLLM } from './llm-transcript'

test.each([
  [' CC : Ana Silva', { primary: 'Ana Silva' }],
  ['Tom Toller', { primary: 'Tom Toller' }],
  ['Ann Berg <ann@example.com>', { primary: 'Ann Berg' }],
  ['TO: ana.SILVA2@example.com', { primary: 'Ana Silva', secondary: 'ana.SILVA2@example.com' }],
  ['123@example.com', { primary: '123@example.com' }],
  ['to:', { primary: '' }],
])('the attendee "%s"', (attendee, display) => {
  expect(formatAttendeeDisplay(attendee)).toEqual(display)
})

test('labels and durations', () => {
  const labels = ['A', 'B#2', ' ', ' Ana ', 'Speaker C'].map(formatSpeakerLabel)
  expect(labels).toEqual(['Speaker A', 'Speaker B#2', 'Speaker ?', 'Ana', 'Speaker C'])
  expect([-1, 75.9, 3723].map(formatDuration)).toEqual(['00:00', '01:15', '1:02:03'])
})

test('the model reads the name of a turn, else that of its label, and no anonymous label', () => {
  const turns = [
    { speaker: 'A', text: 'correction', speakerOverride: 'Host' },
    { speaker: 'B', text: 'hi', speakerOverride: ' ' },
    { speaker: 'B', text: ' ' },
    { speaker: 'C', text: 'also' },
    { speaker: 'Speaker D', text: 'yes' },
    { speaker: 'You', text: 'bye' },
  ]
  expect(buildTranscriptForLLM(turns, { B: 'Guest' })).toBe('Host: correction\n\nGuest: hi\n\nalso\n\nyes\n\nYou: bye')
})
