import { spreadTexts } from '@shared/time/spans'
import { expect, test } from 'vitest'
import { withMissingSpeakers, withoutKnownWords, withSpeakersOf } from './segments'

const SPAN = { start: 10, end: 14 }
const OUTAGE = 'outage'
const line = (text: string, start: number, end: number) => ({ text, start: start * 1000, end: end * 1000 })

test.each([
  { lines: 'reach into it', known: [line('the cold', 9, 11), line('selfish man', 13, 15)], kept: 'and rather' },
  { lines: 'share a cut word', known: [line('the cold,', 9, 10), line('Selfish man', 14.1, 15)], kept: 'and rather' },
  { lines: 'only touch it', known: [line('he was', 9, 10), line('is to be', 14, 15)], kept: 'cold and rather selfish' },
  { lines: 'repeat it later', known: [line('cold', 7, 8), line('selfish', 16, 17)], kept: 'cold and rather selfish' },
  { lines: 'run across it', known: [line('he was a man', 9, 15)], kept: 'cold and rather selfish' },
])('an unheard stretch gets no word twice when the live lines $lines', ({ known, kept }) => {
  const words = withoutKnownWords(spreadTexts(['cold', 'and', 'rather', 'selfish'], SPAN), SPAN, known)
  expect(words.map(({ text }) => text).join(' ')).toBe(kept)
})

test.each([
  {
    name: 'own microphone',
    lines: ['Mara', '', '', 'Mara', ''],
    voices: 'XYZXY',
    speakers: ['Mara', 'A', 'B', 'Mara', 'A'],
  },
  {
    name: 'own voice, heard mostly in an outage',
    lines: ['Mara', OUTAGE, OUTAGE, OUTAGE],
    voices: 'XXXY',
    speakers: ['Mara', 'Mara', 'Mara', 'A'],
  },
  { name: 'two people taken for one voice', lines: ['Mara', '', ''], voices: 'XXX', speakers: ['Mara', 'A', 'A'] },
  { name: 'letter in use', lines: ['0:A', '', '0:A'], voices: 'XYX', speakers: ['0:A', 'B', '0:A'] },
  { name: 'nobody known', lines: ['', 'UNKNOWN', ''], voices: 'XYX', speakers: ['A', 'B', 'A'] },
])('lines without a speaker get one, and the others keep theirs: $name', ({ lines, voices, speakers }) => {
  const segments = lines.map((speaker, index) => ({
    ...line('Yes.', index, index + 1),
    speaker: speaker === OUTAGE ? null : speaker || null,
  }))
  const ofOutage = segments.filter((_, index) => lines[index] === OUTAGE)
  const turns = [...voices].map((speaker, index) => ({ speaker, start: index, end: index + 1 }))
  expect(withMissingSpeakers(segments, turns, ofOutage).map(({ speaker }) => speaker)).toEqual(speakers)
})

test('lines that are heard anew keep the speakers of the earlier text, also those that a person gave them', () => {
  const known = [
    { ...line('Hello.', 0, 2), speaker: 'A' },
    { ...line('Hi.', 2, 4), speaker: 'A', speakerOverride: 'Bea', speakerOverrideLabel: 'B' },
    { ...line('Hey.', 4, 6), speakerOverride: 'Cleo' },
    line('…', 6, 9),
  ]
  const heard = [line('Hello, all.', 0.2, 1.9), line('Hi, Ann.', 2.3, 4.1), line('Hey there.', 4.2, 8)]
  const speakers = withSpeakersOf(known, heard).map(({ speaker, speakerOverride, speakerOverrideLabel }) => [
    speaker,
    speakerOverride,
    speakerOverrideLabel,
  ])
  expect(speakers).toEqual([
    ['A', undefined, undefined],
    ['A', 'Bea', 'B'],
    [null, 'Cleo', undefined],
  ])
})
