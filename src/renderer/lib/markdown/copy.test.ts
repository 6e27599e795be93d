import { expect, test } from 'vitest'
import { markdownToRichCopy } from './copy'

test.each([
  ['- a\n  - b\n\n3. c\n4. d', '- a\n  - b\n\n3. c\n4. d'],
  ['- one\n\n  two\n- [x] done', '- one\n  two\n- ☑ done'],
  ['a\nb\n\n---\n\n> c **d**', 'a\nb\n\nc d'],
  ['<https://a.example> [b](https://b.example) m@c.example', 'https://a.example b (https://b.example) m@c.example'],
  ['|a|b|\n|-|-|\n|1|2|\n\n```\nx  y\n```', 'a\tb\n1\t2\n\nx  y'],
  [' \n ', ''],
])('%j reads as %j', (markdown, text) => {
  expect(markdownToRichCopy(markdown).text).toBe(text)
})

test('rich text brings its own styles, and neither pictures nor rules', () => {
  const { html } = markdownToRichCopy(
    'Ä\n\n---\n\n![x](https://example.com/p.png)\n\n![](/media/note-picture/1)\n\n```js\na\n```',
  )
  expect(html).toMatch(/^<meta charset="utf-8"><div style="[^"]+"><p style="[^"]+">Ä<\/p>/)
  expect(html).toMatch(/<pre style="[^"]+"><code>a<\/code><\/pre>/)
  expect(html).not.toMatch(/<hr|<img|class=/)
  expect(markdownToRichCopy('')).toEqual({ html: '', text: '' })
})
