import { createLogger } from '@main/log'
import { getShell } from '@main/shell'
import { errorMessage } from '@shared/errors'
import { isNonEmptyText, isRecord } from '@shared/json'
import type { IpcSuccessResult } from '@shared/results'
import { MINUTE } from '@shared/time/durations'
import { footerTemplate } from './footer'

const log = createLogger('export')

/** Room for a day's transcript with its screenshots inside the document. */
export const MAX_HTML_CHARS = 50_000_000
export const MAX_FOOTER_CHARS = 200
const RENDER_TIMEOUT_MS = 2 * MINUTE
const MARGINS = { top: 0.75, right: 0.75, bottom: 0.85, left: 0.75 }

/** Answers a page's request to print a document that it built. */
export async function renderPdf(request: unknown): Promise<IpcSuccessResult<{ data: string }>> {
  const { html, footer }: Record<string, unknown> = isRecord(request) ? request : {}
  if (!isNonEmptyText(html) || html.length > MAX_HTML_CHARS) return { success: false, error: 'Invalid PDF export' }
  try {
    const pdf = await renderHtmlToPdf(html, typeof footer === 'string' ? footer.slice(0, MAX_FOOTER_CHARS) : '')
    return { success: true, data: Buffer.from(pdf).toString('base64') }
  } catch (error) {
    log.error('PDF render failed:', error)
    return { success: false, error: errorMessage(error) }
  }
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
