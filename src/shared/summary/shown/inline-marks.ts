/** The bold, italic and code marks inside one line of Markdown. */

/** Marks count at the edges of words only, so that `user_id` and `2 * 3` stay as they are. */
const BOLD_STARS = /\*\*(?=\S)(.+?)(?<=\S)\*\*/g
const BOLD_UNDERSCORES = /(?<![\p{L}\p{N}_])__(?=\S)(.+?)(?<=\S)__(?![\p{L}\p{N}_])/gu
const ITALIC_STAR = /(?<![\p{L}\p{N}*])\*(?=[^\s*])(.+?)(?<=[^\s*])\*(?![\p{L}\p{N}*])/gu
const ITALIC_UNDERSCORE = /(?<![\p{L}\p{N}_])_(?=[^\s_])(.+?)(?<=[^\s_])_(?![\p{L}\p{N}_])/gu
const CODE = /(`[^`]+`)/

interface BoldRun {
  text: string
  bold: boolean
}

export function plainInline(text: string): string {
  return outsideCode(text, (part) =>
    part
      .replace(BOLD_STARS, '$1')
      .replace(BOLD_UNDERSCORES, '$1')
      .replace(ITALIC_STAR, '$1')
      .replace(ITALIC_UNDERSCORE, '$1'),
  )
}

/** Bold stays, between double asterisks. */
export function inlineKeepBold(text: string): string {
  return outsideCode(text, (part) =>
    part.replace(BOLD_UNDERSCORES, '**$1**').replace(ITALIC_STAR, '$1').replace(ITALIC_UNDERSCORE, '$1'),
  )
}

export function boldRuns(text: string): BoldRun[] {
  return text
    .split(/\*\*(.+?)\*\*/)
    .map((part, index) => ({ text: part, bold: index % 2 === 1 }))
    .filter((run) => run.text)
}

/** Code loses its backticks and keeps what stands between them. */
function outsideCode(text: string, change: (part: string) => string): string {
  return text
    .split(CODE)
    .map((part, index) => (index % 2 === 1 ? part.slice(1, -1) : change(part)))
    .join('')
}
