import { file } from '@bridge/namespaces/file'
import { MAX_HTML_CHARS } from '@bridge/schemas/file'
import { MAX_FOOTER_CHARS } from '@node/browser/document-pages'
import { installFakeShell } from '@test/fixtures/shell'
import { expect, test } from 'vitest'
import { startUserFiles } from './serve'

function setUp() {
  const shell = installFakeShell()
  startUserFiles()
  const { page } = shell.openWindow()
  return { pages: shell.pages, renderPdf: (request: unknown) => page.call(file.htmlToPdf.channel, request) }
}

test.each([
  { what: 'no object', request: '<p>Notes</p>' },
  { what: 'an empty document', request: { html: '' } },
  { what: 'a document that is no text', request: { html: ['<p>'] } },
  { what: 'a document that is too long', request: { html: ' '.repeat(MAX_HTML_CHARS + 1) } },
])('$what is refused before anything is printed', async ({ request }) => {
  const { pages, renderPdf } = setUp()
  expect(await renderPdf(request)).toEqual({ success: false, error: 'Invalid PDF export' })
  expect(pages.printed).toEqual([])
})

test('a long footer is cut, and a failed print returns its reason', async () => {
  const { pages, renderPdf } = setUp()
  pages.answerPrint = () => Promise.reject(new Error('Printing took too long'))
  const reply = await renderPdf({ html: '<p>Notes</p>', footer: '§'.repeat(1000) })
  expect(reply).toEqual({ success: false, error: 'Printing took too long' })
  expect(pages.printed[0]?.options.footerTemplate?.match(/§/g)).toHaveLength(MAX_FOOTER_CHARS)
})
