/*
 * Checks the way from Markdown to the document tree and back. Text already in the writer's form
 * must return exactly, and other text must reach that form in one pass and then stay there. Trees
 * built by hand test the writer with words that look like syntax and marks that Markdown cannot
 * express. The last tests use very large and very deep input.
 */
import { expect, test } from 'vitest'
import { parseAiMarkers } from './ai-markers'
import { leafBlocksOf, type NotesMark, type NotesNode, paragraph } from './document'
import { readNotesMarkdown, writeNotesMarkdown } from './markdown'

const PNG = 'data:image/png;base64,iVBORw0KGgo+/AAA=='
const [START, END] = ['<!--ai-start-->', '<!--ai-end-->']

/**
 * Empty lines are part of what the round trips compare, so the reader is told to keep them.
 */
const rewrite = (markdown: string) => writeNotesMarkdown(readNotesMarkdown(markdown, { keepEmptyLines: true }))
const docOf = (...content: NotesNode[]): NotesNode => ({ type: 'doc', content })
/**
 * Joins the words of a whole subtree without separators. Line breaks and pictures add nothing.
 */
const textOf = (node: NotesNode): string => node.text ?? (node.content ?? []).map(textOf).join('')
const marked = (text: string, ...types: NotesMark['type'][]): NotesNode => ({
  type: 'text',
  text,
  marks: types.map((type) => ({ type })),
})

test.each([
  ['nothing', ''],
  ['headings', '# Q&A\n\n## 1:1 with C#\n\n###### Risks & snake_case'],
  ['time stamps', '[~12:30] agreed, see **[~1:02:03]** and [~5:04], about ~5 to ~6 [sic]'],
  ['marks', '**bold *both*** *italic* ~~gone~~ `a*b` [site](https://example.com/a_b) <https://example.com>'],
  ['nested lists', '- a\n  - b\n    1. c\n    2. d\n- e\n\n  more of e\n\n9. nine\n10. ten\n    - under ten'],
  ['tasks', '- [ ] call Aiko\n- [x] order larch\n  - [ ] screws'],
  ['quote, rule and code', '> said\n>\n> - this\n\n***\n\n````js\na ``` b\n\n# c\n````'],
  ['a line break', 'one  \ntwo'],
  ['empty lines', `one\n\n\n\n${START}\ntwo\n${END}\n\n\n\n\n\n***\n\n\n\n\`\`\`\ncode\n\n\`\`\``],
  ['lists with empty lines between them', '1. a\n2. b\n\n\n\n1. c\n\n\n\n- d\n\n\n\n\n\n- e\n\n\n\n- [ ] f'],
  ['AI text in a quoted list', `> - mine\n${START}\n> - model\n${END}\n>\n>   model's, and then mine`],
  ['pictures', `before\n\n![](${PNG} "screenshot-65s")\n\n- item\n\n  ![plan](${PNG})`],
  ['a table and HTML', '| a | b |  \n|---|---|  \n| 1 | 2 |\n\n<script>alert(1)</script> a < b'],
  ['Japanese and Arabic', '# 議題\n\n- 予算は**重要**です。\n\n# جدول الأعمال\n\n- **الميزانية**، ثم [~03:10]'],
  ['AI text after a list', `# A\n\n- mine\n\n${START}\nA model's line [~12:30]\n${END}\n\nmine again`],
  ['AI items inside a list', `1. mine\n${START}\n2. model\n   - deeper\n${END}\n3. mine`],
  ['an AI item under an own one', `- mine\n${START}\n  - model\n${END}\n  - mine\n- last`],
  ['two AI blocks in a row', `${START}\n# A\n\n![](${PNG})\n${END}\n\n${START}\n> b\n${END}`],
])('a round trip keeps %s', (_name, markdown) => {
  // The strings are compared exactly, so the two spaces that make a line break, or the number that
  // starts a list, must survive too.
  expect(rewrite(markdown)).toBe(markdown)
})

test.each([
  ['a bullet cut off from its text', `- a\n-\n${START}\nb\n${END}`, `- a\n${START}\n- b\n${END}`],
  ['markers inside an item', `- ${START}a${END}\n- b`, `${START}\n- a\n${END}\n- b`],
  ['half a line', `- mine ${START}model${END}\n- b`, `- mine\n\n${START}\n  model\n${END}\n- b`],
  ['no empty line', `mine\n${START}\nmodel\n${END}\nmine`, `mine\n\n${START}\nmodel\n${END}\n\nmine`],
  ['markers without a partner', `${END}\na\n\n${START}\nb`, 'a\n\nb'],
  ['Windows line ends', `${START}\r\n- a\r\n${END}\r\n- b`, `${START}\n- a\n${END}\n- b`],
  ['escaped stamps', '\\[\\~12:30\\] a &amp; b', '[~12:30] a & b'],
  ['a stamp that looks like a definition', '[~12:30]: agreed', '[~12:30]\\: agreed'],
  ['a remote picture', '![plan](https://example.com/p.png?q=1)', '[plan](https://example.com/p.png?q=1)'],
  ['a picture in a line', `a ![](${PNG}) b`, `a\n\n![](${PNG})\n\nb`],
])('what a model wrote is put in order: %s', (_name, markdown, expected) => {
  expect(rewrite(markdown)).toBe(expected)
  // The result must be a fixed point. Otherwise the notes would change again each time they were
  // read and written.
  expect(rewrite(expected)).toBe(expected)
})

test('a link that could start a program is text', () => {
  // Searching the JSON finds a link mark or an image node at any depth, wherever the reader might
  // put it.
  expect(JSON.stringify(readNotesMarkdown('[a](javascript:alert(1)) ![b](file:///etc/passwd)'))).not.toMatch(
    /"link"|"image"/,
  )
})

test.each([
  ...['# one', '- one', '1. one', '2)\tone', '> one', '---', '===', '```', '~~~', '[ ] one', '[a]: b'],
  ...['*a* **b** _c_ ~~d~~ `e`', '[a](https://b.c)', '[~12:30](https://b.c) *a*', 'a\\*b\\', '&amp; <br>'],
  ...[`${START}a${END}`, `![](${PNG})`, 'C #'],
])('typed text comes back as it was typed: %s', (text) => {
  // The same text is tried in three places, because signs such as "#" or "1." gain their meaning
  // from where a line starts. The type comes after the spread so that it replaces "paragraph".
  const heading: NotesNode = { ...paragraph(text), type: 'heading', attrs: { level: 2 } }
  const list: NotesNode = { type: 'bulletList', content: [{ type: 'listItem', content: [paragraph(text)] }] }
  const markdown = writeNotesMarkdown(docOf(paragraph(text), heading, list))
  const read = readNotesMarkdown(markdown)
  // Text taken for syntax would change or add a block, which shows here. The next check compares
  // the words themselves.
  expect(read.content?.map(({ type }) => type)).toEqual(['paragraph', 'heading', 'bulletList'])
  expect(leafBlocksOf(read).map(textOf)).toEqual([text, text, text])
  // A time stamp has to stand in the Markdown without backslashes, even though other brackets may
  // need them.
  expect(markdown.includes('[~12:30]')).toBe(text.includes('[~12:30]'))
})

test.each([
  [[marked('Owner: ', 'bold'), marked('Aiko')], '**Owner:** Aiko'],
  [[marked('「重要」', 'bold'), marked('です')], '「**重要**」です'],
  [[marked('a '), marked(' ', 'italic'), marked('b')], 'a  b'],
  [[marked('a', 'bold'), marked('!', 'italic'), marked('b')], '**a**!b'],
  [[marked('-', 'bold')], '**-**'],
])('an emphasis that Markdown cannot hold gives way to the words', (content, expected) => {
  // In the first row, the bold text ends in a space, and Markdown does not close an emphasis after
  // a space. The space therefore moves behind the asterisks, and the words stay the same.
  expect(writeNotesMarkdown(docOf({ type: 'paragraph', content }))).toBe(expected)
})

test('the tasks below one whose words were deleted stay tasks', () => {
  const tasks = (...content: NotesNode[]): NotesNode => ({ type: 'taskList', content: [{ type: 'taskItem', content }] })
  // The outer task has no words and is written as a bare bullet, while the inner one keeps its
  // box.
  expect(writeNotesMarkdown(docOf(tasks(paragraph(), tasks(paragraph('call Aiko')))))).toBe('- - [ ] call Aiko')
  expect(rewrite('- - [ ] call Aiko')).toBe('- - [ ] call Aiko')
})

test('a picture of 20 MB survives, inside an AI block too', () => {
  // Seven million groups of four characters make 28,000,000 characters of base64, which stand for
  // 21,000,000 bytes.
  const markdown = `- a\n\n${START}\n![](data:image/png;base64,${'QUJD'.repeat(7_000_000)})\n${END}`
  const written = rewrite(markdown)
  // Comparing first leaves only a boolean to report. A failure would otherwise print strings of 28
  // million characters.
  expect(written === markdown).toBe(true)
  // The patterns of parseAiMarkers run over the whole text, so this also shows that they cope with
  // its length.
  expect(parseAiMarkers(written).blocks).toHaveLength(1)
})

test('thousands of nested quotes are read as text', () => {
  // A reader that went one call deeper for each sign could run out of stack. textOf recurses as
  // well, so the tree itself has to stay shallow enough.
  expect(textOf(readNotesMarkdown(`${'>'.repeat(20_000)} deep`))).toContain('deep')
})
