import type { PdfRequest } from '@bridge/namespaces/file'
import { getShell } from '@main/shell'
import { documentPages } from '@node/browser/document-pages'

/** Prints a document that a page built, and returns the PDF in Base64. */
export async function renderPdf({ html, footer = '' }: PdfRequest): Promise<{ data: string }> {
  const pdf = await getShell().pages.printToPdf(html, documentPages(footer))
  return { data: Buffer.from(pdf).toString('base64') }
}
