import type { PdfRequest } from '@bridge/namespaces/file'
import { getShell } from '@main/shell'
import { MINUTE } from '@shared/time/durations'
import { footerTemplate } from './footer'

export const MAX_FOOTER_CHARS = 200
const RENDER_TIMEOUT_MS = 2 * MINUTE
const MARGINS = { top: 0.75, right: 0.75, bottom: 0.85, left: 0.75 }

/** Prints a document that a page built, and returns the PDF in Base64. */
export async function renderPdf({ html, footer = '' }: PdfRequest): Promise<{ data: string }> {
  const pdf = await renderHtmlToPdf(html, footer.slice(0, MAX_FOOTER_CHARS))
  return { data: Buffer.from(pdf).toString('base64') }
}

/** No script of the document runs, and nothing that it refers to is loaded. */
function renderHtmlToPdf(html: string, footer: string): Promise<Uint8Array> {
  return getShell().pages.printToPdf(html, {
    pageSize: 'Letter',
    margins: MARGINS,
    printBackground: true,
    headerTemplate: '<span></span>',
    footerTemplate: footerTemplate(footer, MARGINS.left),
    tagged: true,
    timeoutMs: RENDER_TIMEOUT_MS,
  })
}
