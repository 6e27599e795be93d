/*
 * Checks which words a marked moment quotes from the turns around it, and which nodes it adds to
 * the notes.
 */
import { untranscribedMarker } from '@shared/recordings/untranscribed-marker'
import { expect, test } from 'vitest'
import { momentNodes, quoteForMoment } from './moments'

const AT = 600_000
const turnAt = (offsetMs: number, text: string, speaker = '') => ({ startMs: AT + offsetMs, text, speaker })

// Offsets are milliseconds from the moment. A turn may start up to 500 after it, so 400 counts and
// 600 does not. In the last case the limit of 240 letters includes the opening quotation mark,
// which leaves 239, and a letter of two UTF-16 units is not split.
test.each([
  {
    name: 'a turn that begins just after it',
    turns: [turnAt(400, 'Look', 'Ana'), turnAt(600, 'No')],
    quote: 'Ana: “Look”',
  },
  {
    name: 'the last two with words',
    turns: [turnAt(-9000, 'a'), turnAt(-6000, 'b'), turnAt(-3000, 'c'), turnAt(-1, ' ')],
    quote: '“b” “c”',
  },
  {
    name: 'nothing of a stretch whose words are still to come',
    turns: [turnAt(-5000, 'a'), turnAt(-3000, untranscribedMarker({ start: 0, end: 9 }))],
    quote: '“a”',
  },
  { name: 'one older turn', turns: [turnAt(-50_000, 'a'), turnAt(-40_000, 'b')], quote: '“b”' },
  { name: 'nothing after a long silence', turns: [turnAt(-61_000, 'a')], quote: null },
  { name: 'whole letters of a long turn', turns: [turnAt(0, '𠮷'.repeat(300))], quote: `“${'𠮷'.repeat(239)}…”` },
])('a moment quotes $name', ({ turns, quote }) => {
  expect(quoteForMoment(turns, AT, ({ speaker }) => speaker)).toBe(quote)
})

test('a moment is its stamp, its picture, and a line to go on typing', () => {
  // 600,000 milliseconds are ten minutes, hence `10:00`.
  expect(momentNodes(AT, null, { src: 'data:image/png;base64,AA' })).toMatchObject([
    { content: [{ text: '[~10:00]' }] },
    { type: 'image' },
    { type: 'paragraph', content: [] },
  ])
})
