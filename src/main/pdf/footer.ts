import { escapeHtml } from '@shared/text/escape-html'

/** The text at the start of the line and the page number at its end. The browser fills in the two named classes. */
export function footerTemplate(text: string, sideMarginInches: number): string {
  const line = `display:flex;gap:16px;width:100%;padding:0 ${sideMarginInches}in 12px;font:10px sans-serif;color:#6b6b6b`
  const cut = 'flex:1;overflow:hidden;white-space:nowrap;text-overflow:ellipsis'
  return (
    `<div style="${line}"><span dir="auto" style="${cut}">${escapeHtml(text)}</span>` +
    '<span><span class="pageNumber"></span> / <span class="totalPages"></span></span></div>'
  )
}
