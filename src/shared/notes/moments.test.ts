/*
 * Runs small hand-written notes through the code that finds the moments of a recording in them,
 * then through the neighbouring code that links a line to a time and tells a person's text from a
 * model's. Notes go in as Markdown or HTML strings. The expectations look at seconds, at the
 * pieces the notes are cut into, or at the Markdown that is written back. The tests share nothing
 * but `picture`, so their order does not matter.
 */
import { expect, test } from 'vitest'
import { indexSegments, momentFor } from './moment-of-line'
import {
  addMomentComment,
  inlineImageMoments,
  momentPins,
  notesPieces,
  pinsForLines,
  readMomentLine,
  withoutTrimmedMoments,
} from './moments'
import { ownNotesText, withLinesOfEnhancedNotes, writeUpIsStale } from './own-notes'

const picture = (data: string, title = '') => `![](data:image/png;base64,${data}${title && ` "${title}"`})`

test('the pins of notes and screenshots are in time order, and one for each kind and second', () => {
  const notes = `[~02:47] You: hi\n\nmy comment\n\n${picture('abc12345', 'screenshot-65s')}\n\n## Bookmark - 00:30`
  const shots = [
    { id: 'abc12345', timestamp: 0 },
    { id: 'zzz12345', timestamp: 400 },
    { id: 'yyy12345', timestamp: 167.2 },
    { id: 'yyy54321', timestamp: 166.9 },
    { id: 'bad12345', timestamp: Number.NaN },
  ]
  // `abc12345` stands in the notes inside the picture's data, so its shot at 0 is dropped and the
  // title's 65 counts. 167.2 and 166.9 both round to 167, so the first in the list wins. The
  // bookmark at 167 survives beside it because the kind is part of the key.
  expect(momentPins(notes, shots).map(({ kind, atSec }) => `${kind} ${atSec}`)).toEqual([
    'bookmark 30',
    'screenshot 65',
    'bookmark 167',
    'screenshot 167.2',
    'screenshot 400',
  ])
  expect(momentPins(null, [])).toEqual([])
})

test('each pin belongs to the line that was being said', () => {
  const pins = [2, 59.9, 167, 900].map((atSec) => ({ atSec, kind: 'bookmark' as const }))
  const times = (starts: number[]) => pinsForLines(starts, pins).map((line) => line.map(({ atSec }) => atSec))
  // A pin goes to the last line that starts no more than 0.25 s after it: 59.9 + 0.25 is past 60,
  // so it joins the second line. A pin ahead of all lines falls to the first one, and 900 to the
  // last.
  expect(times([5, 60, 170])).toEqual([[2], [59.9, 167], [900]])
  expect(times([])).toEqual([])
})

test('a picture was taken at the time of its title, or of the moment right above it', () => {
  const notes = [
    picture('AA', 'screenshot-65s'),
    '[~02:00] You: the next one',
    picture('BB'),
    'A plain line',
    picture('CC'),
  ]
  // The stamp of 2:00 and the untitled picture right below it are read as one moment. The plain
  // line breaks that link for the last picture, which therefore has no time.
  expect(inlineImageMoments(notes.join('\n\n')).map(({ atSec }) => atSec)).toEqual([65, 120, null])
  expect(inlineImageMoments('<p>x</p><img src="data:image/png;base64,AA==" title="screenshot-7.5s">')).toEqual([
    { src: 'data:image/png;base64,AA==', atSec: 7.5 },
  ])
})

// A bookmark in the older form counts only as a heading, and a stamp must be followed by a space
// or the end of the line, which rules out the link. With hours, 1:02:47 is 3600 + 120 + 47 = 3767.
test.each([
  ['[~02:47] You: “hi”', { atSec: 167, quote: 'You: “hi”', quoted: true }],
  ['[~1:02:47] mine', { atSec: 3767, quote: 'mine', quoted: false }],
  ['## Bookmark - 1:00:30', { atSec: 3630, quote: '', quoted: false }],
  ['Bookmark - 00:30', null],
  ['[~02:47](x)', null],
  ['[~soon] hi', null],
])('%s is read as %j', (line, moment) => {
  expect(readMomentLine(line)).toEqual(moment)
})

test('notes are cut at their moments, and nothing that was typed is lost', () => {
  const notes = `# Deck\n\n\\[\\~00:05\\] Ben: “Larch”\nask him\n\n[~00:09]\n\n${picture('AA', 'screenshot-9s')}\n\n- one`
  // The escaped stamp is matched after the Markdown is parsed, so its backslashes do not matter.
  // "ask him" shares a paragraph with the stamp and is split off as text of its own.
  expect(notesPieces(notes)).toMatchObject([
    { kind: 'text', blocks: [{ type: 'heading' }] },
    { kind: 'moment', moment: { atSec: 5, kind: 'bookmark', quote: 'Ben: “Larch”' } },
    { kind: 'text', blocks: [{ type: 'paragraph', content: [{ text: 'ask him' }] }] },
    { kind: 'moment', moment: { atSec: 9, kind: 'screenshot', picture: { src: expect.stringMatching(/AA$/) } } },
    { kind: 'text', blocks: [{ type: 'bulletList' }] },
  ])
  // Index 1 is the second moment, whose source is the stamp and its picture, so the comment lands
  // below both. Its asterisks are escaped to stay literal.
  expect(addMomentComment(notes, 1, 'the *good* one')).toMatch(
    /^# Deck\n\n\[~00:05\] Ben: “Larch”\n\nask him\n\n\[~00:09\]\n\n!.*\n\nthe \\\*good\\\* one\n\n- one$/,
  )
  expect(addMomentComment('a\n\n\n\n[~00:05]', 0, 'b')).toBe('a\n\n\n\n[~00:05]\n\nb')
})

test('a trim takes its moments out of the notes, wherever they stand, and nothing that was typed', () => {
  const ai = '<!--ai-start-->\n- AI line\n<!--ai-end-->'
  const notes = [
    `[~00:02] Ann: “Before”\nmine`,
    picture('AA', 'screenshot-50s'),
    `- one\n- [~00:03]\n- two\n    - [~00:50] Ben: “After”\n    - three\n${ai}`,
  ]
  // The start is rounded down to 3 because stamps have whole seconds, so 00:03 stays although the
  // trim begins at 3.4. The end is exclusive: both moments at 50 go, also the one in the nested
  // list.
  expect(withoutTrimmedMoments(notes.join('\n\n'), { startSec: 3.4, endSec: 50 })).toBe(
    `mine\n\n- one\n- [~00:03]\n- two\n  - three\n${ai}`,
  )
})

test("the person's own notes are what is left without a model's text and pictures", () => {
  const ai = '<!--ai-start-->\n- AI line\n<!--ai-end-->'
  expect(ownNotesText(`## Pricing\n${ai}\n\n${picture('AA')}`)).toBe('## Pricing')
  const html =
    '<h2>Pricing</h2><!--ai-start--><p>AI</p><!--ai-end--><ol><li><p>Oak &amp; <b>larch</b></p><ul><li>in</li></ul></li></ol>'
  expect(ownNotesText(html)).toBe('## Pricing\n\n1. Oak & **larch**\n    - in')
  // The texts that stand for missing notes must count as empty, or they would pass for something
  // the person typed.
  for (const none of [
    null,
    '',
    '(No manual notes taken)',
    '*(No notes taken. Your recording and transcript were saved.)*',
  ])
    expect(ownNotesText(none)).toBe('')
})

test('a line is linked to the place that says the most of it', () => {
  const index = indexSegments([
    { start: 0, text: 'The lamps shine into the cabins.' },
    { start: 600_000, text: 'Covered screws cost 2,000, and the lamps are lower.' },
    { start: 1_200_000, text: 'The lamps, once more.' },
    { start: 1_300_000, text: '予算を送る' },
    { start: Number.NaN, text: 'Lost' },
  ])
  expect(momentFor('Covered screws: 2,000', index, 2)).toBe(600)
  // Without an anchor the three places tie at one shared word and the earliest wins. With 1190,
  // the place at 1200 is within five minutes and scores 1.5 against 1.
  expect(['lamps', 'Lamps'].map((text, at) => momentFor(text, index, 1, at ? 1190 : null))).toEqual([0, 1200])
  // Two characters are below the usual minimum of four, but Han script is exempt from it.
  expect(momentFor('予算', index, 1)).toBe(1300)
  expect([momentFor('lamps', index, 2), momentFor('to the', index, 1), momentFor('lamps', [], 1)]).toEqual([
    null,
    null,
    null,
  ])
})

test.each([
  ['there is none', '- Larch', '', true],
  ['there is none, and no notes', '(No manual notes taken)', ' ', false],
  [
    'it covers them and adds to them',
    '## Deck\n- Ask the carpenter',
    '## Deck:\n* ask the **carpenter**.\n- More',
    false,
  ],
  ['it changed a few letters', '- Ask the carpenter now', '- Ask the carpenter', false],
  ['a line is new', '- Ask the carpenter\n- Order signs', '- Ask the carpenter', true],
  ['a heading is new', '- A line here\n## Next steps', '- A line here\n- Next steps', true],
  ['a moment was written up', '[~02:47] You: “hi there”', 'You: “hi there” [~2:47]', false],
  ['the scripts differ', '- 予算を送る', '- 議題を送る', true],
])('when %s, the write-up of %j is out of date: %s', (_, notes, writeUp, isStale) => {
  // A line still counts as present if one text contains the other and the shorter has at least 8
  // characters and 80% of the longer's length. Headings are compared with headings alone, so "Next
  // steps" as a list item does not cover the heading.
  expect(writeUpIsStale(notes, writeUp)).toBe(isStale)
})

test('a later write-up starts from all that the person wrote, also into the AI notes', () => {
  const ai = '<!--ai-start-->\n- AI line\n<!--ai-end-->'
  const enhanced = `# Deck\n- Larch\n- Covered screws: 2,000\n${ai}\n# Lamps\n- Lower ones`
  expect(withLinesOfEnhancedNotes('# Deck\n- Larch\n# Lamps', enhanced)).toBe(
    '# Deck\n- Larch\n- Covered screws: 2,000\n# Lamps\n- Lower ones',
  )
  // Paragraphs need the empty lines between them, or Markdown would join an added one to its
  // neighbour.
  expect(withLinesOfEnhancedNotes('Larch\n\nLamps', 'Oak\n\nLarch\n\nScrews\n\nLamps')).toBe(
    'Oak\n\nLarch\n\nScrews\n\nLamps',
  )
  // Enhanced notes with nothing left outside the AI blocks must leave the person's notes as they
  // were.
  for (const none of ['', null, ai]) expect(withLinesOfEnhancedNotes('- Larch', none)).toBe('- Larch')
})
