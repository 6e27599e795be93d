/*
 * Checks how speaker labels, durations and the transcript for the model are written as text.
 */
import { expect, test } from 'vitest'
import { formatDuration, formatSpeakerLabel } from './format'
import { buildTranscriptForLLM } from './llm-transcript'

test('labels and durations', () => {
  const labels = ['A', 'B#2', ' ', ' Ana ', 'Speaker C'].map(formatSpeakerLabel)
  expect(labels).toEqual(['Speaker A', 'Speaker B#2', 'Speaker ?', 'Ana', 'Speaker C'])
  // Negative time becomes zero and fractions are cut off. Hours appear only when needed: 3723 is
  // 3600 + 120 + 3.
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
  // A blank override falls back to the label's name, and a turn with blank text is left out.
  expect(buildTranscriptForLLM(turns, { B: 'Guest' })).toBe('Host: correction\n\nGuest: hi\n\nalso\n\nyes\n\nYou: bye')
})
