/*
 * Checks how a PDF request is answered when its document is invalid or its printing fails, with a
 * fake shell that lists what was printed.
 */
import { installFakeShell } from '@test/fixtures/shell'
import { expect, test } from 'vitest'
import { MAX_FOOTER_CHARS, MAX_HTML_CHARS, renderPdf } from '.'

test.each([
  { what: 'no object', request: '<p>Notes</p>' },
  { what: 'an empty document', request: { html: '' } },
  { what: 'a document that is no text', request: { html: ['<p>'] } },
  { what: 'a document that is too long', request: { html: ' '.repeat(MAX_HTML_CHARS + 1) } },
])('$what is refused before anything is printed', async ({ request }) => {
  const { pages } = installFakeShell()
  expect(await renderPdf(request)).toEqual({ success: false, error: 'Invalid PDF export' })
  expect(pages.printed).toEqual([])
})

// The template has no § of its own, so counting them gives the length of footer that was kept. The
// print is listed although it fails, which lets one call show both results.
test('a long footer is cut, and a failed print is answered with its reason', async () => {
  const { pages } = installFakeShell()
  pages.answerPrint = () => Promise.reject(new Error('Printing took too long'))
  const reply = await renderPdf({ html: '<p>Notes</p>', footer: '§'.repeat(1000) })
  expect(reply).toEqual({ success: false, error: 'Printing took too long' })
  expect(pages.printed[0]?.options.footerTemplate?.match(/§/g)).toHaveLength(MAX_FOOTER_CHARS)
})
