/*
 * Checks how Markdown becomes elements on the page, by comparing the drawn HTML, links and text
 * with what is expected. One half covers what should be drawn: line breaks, lists, code, tables,
 * tasks and links. The other covers what must not come through, such as HTML, scripts, pictures
 * and links of unwanted kinds, and very deep nesting.
 */
import { render } from '@test/pages/render'
import { expect, test } from 'vitest'
import { MarkdownText } from './MarkdownText'

const draw = (text: string) => render(<MarkdownText text={text} />).container
/**
 * Looks inside the outer div and drops dir="auto", which each outermost block carries, so that the
 * tables below stay readable.
 */
const htmlOf = (text: string) => draw(text).firstElementChild?.innerHTML.replaceAll(' dir="auto"', '')

test.each([
  ['one\ntwo ~~no~~ `a<b` R&amp;D \\*', '<p>one<br>two <del>no</del> <code>a&lt;b</code> R&amp;D *</p>'],
  ['- a\n-   \n-\n  - b', '<ul><li>a</li><li><ul><li>b</li></ul></li></ul>'],
  ['3. a\n4. b', '<ol start="3"><li>a</li><li>b</li></ol>'],
  ['```ts\na &amp; b\n```', '<pre><code class="language-ts">a &amp;amp; b</code></pre>'],
  [
    '|a|\n|-:|\n|b<br>c|',
    '<table><thead><tr><th style="text-align: right;">a</th></tr></thead><tbody><tr><td style="text-align: right;">b<br>c</td></tr></tbody></table>',
  ],
])('draws %j', (text, html) => {
  expect(htmlOf(text)).toBe(html)
})

test('tasks show their boxes', () => {
  expect([...draw('- [x] a\n- [ ] b').querySelectorAll('input')].map((box) => box.checked)).toEqual([true, false])
})

test.each([
  ['/help?article=keys', '#/help?article=keys', ''],
  ['/app/knowledge-base/caf%C3%A9/?from=mail', '#/help?article=caf%C3%A9', ''],
  ['/app/knowledge-base/100%', '#/help?article=100%25', ''],
  ['/helpers', 'https://quorvel.test/helpers', '_blank'],
  ['//example.com/a', 'https://example.com/a', '_blank'],
  ['https://example.com/?a=1&b=2', 'https://example.com/?a=1&b=2', '_blank'],
  ['mailto:mara@example.com', 'mailto:mara@example.com', '_blank'],
])('a link to %s opens %s', (target, href, window) => {
  // "/helpers" shows that a route has to match as a whole and not by its first letters. The lone
  // "%" in "100%" is no valid escape, and comes out as "%25".
  const link = draw(`[here](${target})`).querySelector('a')
  // For a link within the app the window is empty, and the && then expects an empty rel as well.
  expect([link?.getAttribute('href'), link?.target, link?.rel]).toEqual([href, window, window && 'noopener noreferrer'])
})

test.each([
  '[x](javascript:alert(1))',
  '[x](java&#115;cript:alert(1))',
  '<file:///etc/passwd>',
  '[x](ms-msdt:run) [x](#/settings) [x](notes.txt)',
  '<img src=x onerror=alert(1)> <a href="https://example.com">x</a>',
  '<script>alert(1)</script>',
  '![x](data:image/png;base64,AAAA)',
])('%s stays plain text', (text) => {
  const drawn = draw(text)
  // A single paragraph and nothing within it means no link, picture or script was made; the next
  // check makes sure that the text was not simply dropped.
  expect([...drawn.querySelectorAll('.markdown-text *')].map(({ localName }) => localName)).toEqual(['p'])
  expect(drawn.textContent).not.toBe('')
})

test('a picture is never fetched: it becomes a link', () => {
  const drawn = draw('![Chart](https://example.com/secret.png)')
  expect([drawn.querySelector('img'), drawn.querySelector('a')?.textContent]).toEqual([null, 'Chart'])
})

// Drawing goes one call deeper for each nested node, so a tree as deep as 20,000 quotes could
// exhaust the call stack.
test.each([200, 20_000])('%i nested quotes do not break the page', (depth) => {
  expect(draw(`${'>'.repeat(depth)} deep`).textContent).toContain('deep')
})
