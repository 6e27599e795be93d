import { escapeHtml } from '@shared/text/escape-html'
import { MINUTE } from '@shared/time/durations'
import type { PdfOptions } from './print-to-pdf'

export const MAX_FOOTER_CHARS = 200
const RENDER_TIMEOUT_MS = 2 * MINUTE
const MARGINS = { top: 0.75, right: 0.75, bottom: 0.85, left: 0.75 }

/** How every exported document is printed, by the application and by the cloud service. */
export function documentPages(footer: string): PdfOptions {
  return {
    pageSize: 'Letter',
    margins: MARGINS,
    printBackground: true,
    headerTemplate: '<span></span>',
    footerTemplate: footerTemplate(footer.slice(0, MAX_FOOTER_CHARS)),
    tagged: true,
    timeoutMs: RENDER_TIMEOUT_MS,
  }
}

/** The text at the start of the line and the page number at its end. The browser fills in the two named classes. */
function footerTemplate(text: string): string {
  const line = `display:flex;gap:16px;width:100%;padding:0 ${MARGINS.left}in 12px;font:10px sans-serif;color:#6b6b6b`
  const cut = 'flex:1;overflow:hidden;white-space:nowrap;text-overflow:ellipsis'
  return (
    `<div style="${line}"><span dir="auto" style="${cut}">${escapeHtml(text)}</span>` +
    '<span><span class="pageNumber"></span> / <span class="totalPages"></span></span></div>'
  )
}
