/*
 * Runs small made-up meetings through the exports and compares the results with text written out
 * by hand. Most tests that need a whole meeting copy `MEETING` and replace only the fields they
 * are about, so the shared object stays as it is. The Word file is unzipped in memory and its XML
 * is searched, while the page for the printer is checked as an HTML string without printing it.
 * The steps below the exports, such as parsing Markdown, grouping turns and choosing sections, are
 * also called directly.
 */
import { strFromU8, unzipSync } from 'fflate'
import { expect, test } from 'vitest'
import type { TranscriptDetail } from '../cloud/transcripts'
import { parseMarkdownBlocks } from './blocks'
import { actionItemsArrayToMarkdown, exportContentOf, type TranscriptContentForExport } from './content'
import { buildLocalDocx } from './docx'
import { formatRecapDuration } from './facts'
import { type ExportOptions, includedSections } from './options'
import { blocksToHtml, buildPdfPage } from './pdf-page'
import { buildLocalExport, stripMarkdown } from './text-files'
import { timestampGate, turns } from './turns'

/**
 * Takes seconds and returns milliseconds, so `said(4.5, 'a')` runs from 4500 to 6500. An `end`
 * before `start` is passed on as it is, which the subtitle test relies on.
 */
const said = (start: number, text: string, speaker?: string | null, end = start + 2) => ({
  start: start * 1000,
  end: end * 1000,
  text,
  speaker,
})

/**
 * Holds awkward input on purpose: markup and a control character in the title, blank lines inside
 * speech, a segment without a speaker, a picture link, and topics in both accepted shapes.
 * `duration` and the chapter's `start` are in seconds, unlike the segments: 3725 is printed as
 * 1:02:05.
 */
const MEETING: TranscriptContentForExport = {
  title: 'Plan <b>& ../x\u0001',
  date: '2026-03-05T09:00:00Z',
  duration: 3900,
  segments: [said(4.5, 'Hello\n\nall.', 'Ann <b>&'), said(6, 'Today user_id.', 'Ann <b>&'), said(70, 'Yes.')],
  summary: '# Summary\n\n## Key Takeaways\n- **Ship** user_id and file_id ![](https://example.com/p.png?words)',
  actions: '- **Ann**: Send the deck | Due: Friday | Priority: High\n- Book a room | Due: Not specified',
  topics: ['Price', { label: 'Hiring' }],
  chapters: [{ start: 3725, title: 'End' }],
}
/**
 * The transcript needs no entry because it is on by default. Sentiment stays off.
 */
const ALL: ExportOptions = { includeSummary: true, includeActions: true, includeTopics: true, includeChapters: true }

test('the text of a meeting', () => {
  // Chapters and transcript are not named here, so they must follow the three named sections.
  const order = ['topics', 'actions', 'summary'] as const
  // The first two segments share a speaker and become one paragraph. The priority and the "Not
  // specified" due date must disappear, and so must the control character in the title.
  expect(buildLocalExport(MEETING, 'txt', { ...ALL, order, timestamps: '1m' })).toBe(`Plan <b>& ../x
March 5, 2026 · 1 hr 5 min

Topics

Price · Hiring

Action items

Ann: Send the deck (Friday)
Book a room

Summary

Key Takeaways
Ship user_id and file_id

Chapters

1:02:05 End

Transcript

Ann <b>& (00:00:04): Hello all. Today user_id.

Speaker ? (00:01:10): Yes.
`)
})

test('Markdown keeps what was said as it was said, and loads no picture', () => {
  const markdown = buildLocalExport({ ...MEETING, segments: [said(0, '1. *a* <i> user_id', '_x_')] }, 'md', ALL)
  // The summary's own "# Summary" must not appear a second time below the section heading, and its
  // "##" heading moves one level down.
  expect(markdown).toContain('## Summary\n\n### Key Takeaways\n- **Ship**')
  // Speech that looks like Markdown must be escaped, or "1." would open a list and the asterisks
  // would turn into italics.
  expect(markdown).toContain('**\\_x\\_** (00:00:00)\n\n1\\. \\*a\\* \\<i> user_id')
  expect(markdown).not.toContain('![')
})

test('tasks that the summary of a meeting holds too are listed once', () => {
  const summary =
    'Ship it.\n<!--ai-start-->\n## Action items\n- [ ] Send the deck (Ann)\n- [x] Book a room\n<!--ai-end-->'
  const write = (options: ExportOptions) =>
    buildLocalExport({ ...MEETING, summary }, 'txt', { includeSummary: true, includeTranscript: false, ...options })
  // Three matches are one heading and two tasks. A second copy of the list, from the summary,
  // would raise the count.
  expect(write({ includeActions: true }).match(/Action items|Send the deck|Book a room/g)).toHaveLength(3)
  // With the action items switched off, the summary keeps its own list, so the tasks are not lost.
  expect(write({})).toContain('Book a room')
})

test('every subtitle ends after it starts, and on one line', () => {
  // The second and third segments end before they start, and the last is blank. The second is
  // expected to last until the next one starts at 12, the third for five seconds, and the blank
  // one gets no entry.
  const segments = [said(4.5, 'a\n\nb', 'Ann', 9), said(10, 'c --> d', null, 0), said(12, 'e', null, 3), said(60, ' ')]
  expect(buildLocalExport({ ...MEETING, segments }, 'srt')).toBe(
    `1\n00:00:04,500 --> 00:00:09,000\nAnn: a b\n\n` +
      `2\n00:00:10,000 --> 00:00:12,000\nc → d\n\n3\n00:00:12,000 --> 00:00:17,000\ne\n\n`,
  )
  // Subtitles hold nothing but the transcript, so without it the result is empty.
  expect(buildLocalExport(MEETING, 'srt', { includeTranscript: false })).toBe('')
  expect(() => buildLocalExport(MEETING, 'pdf')).toThrow('pdf is not built on this computer as text')
})

// With "5m", 100 comes less than 300 seconds after 0 and is hidden, 310 is shown, and 320 follows
// it too closely.
test.each([
  ['5m', [0, 100, 310, 320, 900], [0, 310, 900]],
  ['1m', [0, 59.9, 60, 61, 180], [0, 60, 180]],
  ['none', [0, 60], []],
  ['paragraph', [0, 1], [0, 1]],
] as const)('with the interval %s some paragraphs show their time', (interval, starts, shown) => {
  expect(starts.filter(timestampGate(interval))).toEqual(shown)
})

test('an hour of one voice becomes paragraphs, each with its own time', () => {
  // A hundred segments of 104 characters, ten seconds apart, all from one speaker, so no change of
  // voice can cause a new paragraph.
  const segments = Array.from({ length: 100 }, (_, index) => said(index * 10, `${'word '.repeat(20)}end.`, 'Ann'))
  const found = turns({ ...MEETING, segments })
  expect(found.length).toBeGreaterThan(10)
  // A later paragraph must carry the time of its own first words, not that of the whole turn.
  expect(found[1]?.start).toBeGreaterThan(0)
})

test('Chinese lines of one voice are joined without a blank', () => {
  // Only the step from a Chinese character to Latin letters, before "OK", is expected to get a
  // blank.
  const segments = ['我们明天', '开会。', '好的', 'OK'].map((text, index) => said(index, text, 'Ann'))
  expect(turns({ ...MEETING, segments }).map(({ text }) => text)).toEqual(['我们明天开会。好的 OK'])
})

test('sections come in the chosen order, and the transcript unless it is switched off', () => {
  expect(includedSections({})).toEqual(['transcript'])
  // The transcript is named in the order but switched off, so it is dropped. Actions and topics
  // are missing from the order and follow in the sequence of `EXPORT_SECTIONS`.
  expect(includedSections({ ...ALL, includeTranscript: false, order: ['chapters', 'summary', 'transcript'] })).toEqual([
    'chapters',
    'summary',
    'actions',
    'topics',
  ])
})

// Underscores and asterisks inside words and sums must survive, while bold marks go even with no
// blank beside them. A fenced code block vanishes with its content, and a run of blank lines
// shrinks to one.
test.each([
  ['## A\n**b** __c__ *d* _e_ `f` [g](http://h)', 'A\nb c d e f g'],
  ['user_id and file_id, a_b@c.de, 2*3*4, **重要**です', 'user_id and file_id, a_b@c.de, 2*3*4, 重要です'],
  ['* a\n* b\n3. c\n```\ncode\n```\n\n\n\nd', 'a\nb\nc\n\nd'],
])('%j without its marks', (markdown, text) => {
  expect(stripMarkdown(markdown)).toBe(text)
})

test('Markdown as paragraphs', () => {
  const plain = (text: string) => [{ text }]
  // Two blanks of indent make level 1, the written number 3 is kept, and a link leaves only its
  // words, merged with the plain text beside it. The indented "b" continues its bullet after a
  // newline.
  expect(parseMarkdownBlocks('# Top\n- one\n  - two\n3. three\nPlain *it* [user_id](http://a) line\n- a\n  b')).toEqual(
    [
      { type: 'heading', level: 1, runs: plain('Top') },
      { type: 'bullet', level: 0, runs: plain('one') },
      { type: 'bullet', level: 1, runs: plain('two') },
      { type: 'numbered', n: 3, runs: plain('three') },
      { type: 'paragraph', runs: [{ text: 'Plain ' }, { text: 'it', italic: true }, { text: ' user_id line' }] },
      { type: 'bullet', level: 0, runs: plain('a\nb') },
    ],
  )
  // Direction and style attributes are stripped first, so this compares only the structure: which
  // lists open and close, and where.
  expect(
    blocksToHtml(parseMarkdownBlocks('- a\n  - 1\n\n3. c\n\n- d\n\n## <e>')).replace(/ (dir|style)="[^"]*"/g, ''),
  ).toBe(
    '<ul><li>a</li><li class="nested">1</li></ul><ol><li value="3">c</li></ol><ul><li>d</li></ul><h4>&lt;e&gt;</h4>',
  )
})

test('a Word document is sound XML, whatever was said', async () => {
  // The table cells bring a control character, an ampersand and an angle bracket into the XML.
  const summary = `${MEETING.summary}\n\n|a|b|\n|-|-|\n|\u0002 1 & 2|<c>|`
  const arabic = said(80, 'صباح الخير \uD800', 'ليلى')
  const file = await buildLocalDocx({ ...MEETING, summary, segments: [...MEETING.segments, arabic] }, ALL)
  // A Word document is a ZIP archive of XML parts.
  const parts = unzipSync(Buffer.from(file, 'base64'))
  const [xml = '', styles] = ['document', 'styles'].map((name) =>
    strFromU8(parts[`word/${name}.xml`] ?? new Uint8Array()),
  )
  // Without it, LibreOffice prints the lines of a long title over each other.
  expect(styles).toContain('w:line="276" w:lineRule="auto"')
  expect(xml).toContain('Ann &lt;b&gt;&amp;')
  expect(xml).toContain('1 &amp; 2')
  // The `s` flag lets the dot cross line breaks, so the mark for right-to-left need only stand
  // somewhere before the Arabic name.
  expect(xml).toMatch(/<w:bidi\/>.*ليلى/s)
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what would make it unreadable
  expect(xml).not.toMatch(/[\u0000-\u0008\uD800]/)
})

test('a page for the printer names its title and language, and holds no markup of others', () => {
  const { html: page } = buildPdfPage({ ...MEETING, language: 'de' }, ALL)
  expect(page).toContain('<html lang="de">')
  expect(page).toContain('<title>Plan &lt;b&gt;&amp; ../x</title>')
  // Bold text is written as `<strong>`, so a plain `<b>` could only come from the meeting's own
  // words.
  expect(page).not.toMatch(/<b>|<img|example\.com/)
})

test('a recording gives its names to voices, lines, owners and what a model wrote', () => {
  // Only the fields this test needs are filled in, hence the cast. The same voice appears as
  // "0:A", "A" and "Speaker A", and each form has to lead to Ann unless an override names someone
  // else.
  const detail = {
    createdAt: '2026-03-05T09:00:00Z',
    duration: 60,
    segments: [
      { start: 0, end: 1, text: 'a', speaker: '0:A' },
      { start: 1, end: 2, text: 'b', speaker: 'Speaker B' },
      { start: 2, end: 3, text: 'c', speaker: 'A', speakerOverride: 'C' },
      { start: 3, end: 4, text: 'd', speaker: 'UNKNOWN' },
    ],
    speakers: [
      { id: 'A', label: '0:A', displayName: 'Ann' },
      { id: 'B', label: 'Speaker B', displayName: 'Speaker B' },
    ],
    actionItems: [{ key: '1', action: ' Call Speaker A back ', owner: 'Speaker A', due: null, done: false }],
    topicLabels: [],
    sentimentMarkdown: '- **Speaker A**: relaxed',
    chaptersLlm: [{ start: 0, end: 60_000, headline: 'Start', gist: 'Speaker A calls Speaker B.' }],
  } as unknown as TranscriptDetail
  const { segments, actions, sentiment, chapters } = exportContentOf(detail, 'Call')
  expect([sentiment, chapters?.[0]?.gist]).toEqual(['- **Ann**: relaxed', 'Ann calls Speaker B.'])
  // The override "C" wins over the speaker's own name, and "UNKNOWN" becomes null, not a name.
  expect(segments.map(({ speaker }) => speaker)).toEqual(['Ann', 'Speaker B', 'C', null])
  expect(actions).toBe('- **Ann**: Call Ann back')
})

test('action items without an action are left out', () => {
  const items = [{ action: ' Send deck ', owner: 'Ann', due: 'Friday' }, { action: '' }, { action: 'Book room' }]
  // The blank around the action is trimmed, and a missing owner or due date leaves no empty field
  // behind.
  expect(actionItemsArrayToMarkdown(items)).toBe('- **Ann**: Send deck | Due: Friday\n- Book room')
  expect(actionItemsArrayToMarkdown([])).toBeUndefined()
})

test('of an action item only the named fields are cut off, not what follows a bar in its text', () => {
  // The bars before "B" and the link, and those inside the code, belong to the text. The due date
  // is recognised under a Spanish label too, and a priority is dropped with or without its label.
  const actions = `- **Ann**: Compare A | B, see x.example | https://y.example | Due: Friday | High
- Run \`a || b\` | **Priority:** Low
- Call | Fecha límite: lunes |`
  const text = buildLocalExport({ ...MEETING, actions }, 'md', { includeActions: true, includeTranscript: false })
  expect(text).toContain(`- **Ann**: Compare A | B, see x.example | https://y.example (Friday)
- Run \`a || b\`
- Call (lunes)\n`)
})

// 20 seconds round to 0 minutes and are raised to 1. 7200 seconds are exactly 2 hours, so the
// minutes are left out.
test.each([
  [20, '1 min'],
  [2700, '45 min'],
  [3900, '1 hr 5 min'],
  [7200, '2 hr'],
  [0, null],
])('%i seconds are %j', (seconds, text) => {
  expect(formatRecapDuration(seconds, 'en')).toBe(text)
})
