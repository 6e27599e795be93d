// Loaded ahead, so that no test waits for the bundler.
import '@renderer/lib/markdown/copy'
import { render } from '@test/pages/render'
import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { CopyButton } from './CopyButton'

/**
 * Holds bold text, a literal tag, a nested task and a link, each of which reads differently in the
 * plain and the rich copy.
 */
const MARKDOWN = '# Plan\n1. **Larch** <b>\n   - [x] see [this](https://example.com)\n2. Oak\n'
/**
 * Exact, as "Copy options" would match as well. While the button is named "Copied" this finds
 * nothing.
 */
const copy = page.getByRole('button', { name: 'Copy', exact: true })

// The real clipboard is shared with every test that runs beside this one.
const watchText = () => vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
const watchItems = () => vi.spyOn(navigator.clipboard, 'write').mockResolvedValue()
afterEach(() => vi.restoreAllMocks())

test('it says "Copied" for a moment, and only when it did copy', async () => {
  // The first write fails and the later ones succeed. The button keeps its name after the failure,
  // which is why the second click finds it.
  const writeText = watchText().mockRejectedValueOnce(new Error('denied'))
  const { container, rerender } = render(<CopyButton content="**as it is**" />)
  await copy.click()
  await copy.click()
  await expect.element(page.getByRole('button', { name: 'Copied' })).toBeVisible()
  expect(writeText.mock.calls).toEqual([['**as it is**'], ['**as it is**']])
  await expect.element(copy).toBeVisible()

  rerender(<CopyButton content="" />)
  expect(container.innerHTML).toBe('')
})

test('Markdown is copied as rich text with a plain reading, or as its source', async () => {
  const [write, writeText] = [watchItems(), watchText()]
  render(<CopyButton content={MARKDOWN} markdown />)
  await copy.click()
  await expect.poll(() => write.mock.calls).toHaveLength(1)
  // One clipboard item carries both readings, and the type picks which one is read.
  const read = async (type: string) => (await write.mock.lastCall?.[0][0]?.getType(type))?.text()
  expect(await read('text/plain')).toBe('Plan\n\n1. Larch <b>\n  - ☑ see this (https://example.com)\n2. Oak')
  // Inline styles are cut out, so that the check is about structure and not looks.
  const html = (await read('text/html'))?.replace(/ style="[^"]*"/g, '')
  expect(html).toContain('<h1>Plan</h1><ol start="1"><li><strong>Larch</strong> &lt;b&gt;')

  await page.getByRole('button', { name: 'Copy options' }).click()
  await page.getByRole('menuitem', { name: 'Copy as Markdown' }).click()
  // The source is copied without the line break at its end.
  await expect.poll(() => writeText.mock.calls).toEqual([[MARKDOWN.trim()]])
})
