/** Finds the few lines that matter in what a model or a person wrote, for an e-mail, a slide or a document. */
import { dueOf, splitActionItem } from '../summary/action-items'

export interface NoteLine {
  text: string
  heading: boolean
  bullet: boolean
}

const MAX_TAKEAWAYS = 5
const COMMENT = /<!--[\s\S]*?-->/g
const HEADING = /^\s*#+\s*(.*?)[\s#]*$/
const BOLD_LINE = /^\s*(\*\*|__)((?:(?!\1).)+)\1\s*:?\s*$/
const BULLET = /^(\s*)(?:[-*]|\d+\.)\s+(?:\[[ xX]?\]\s+)?(.*)$/

export function extractTakeaways(summary: string | null | undefined, maximum = MAX_TAKEAWAYS): string[] {
  const lines = linesOf(summary)
  const start = lines.findIndex((line) => /^key\s+takeaways?\b/i.test(headingOf(line) ?? ''))
  const after = start < 0 ? [] : lines.slice(start + 1)
  const end = after.findIndex((line) => headingOf(line) !== null)
  const candidates = [
    topLevelBullets(end < 0 ? after : after.slice(0, end)),
    topLevelBullets(lines),
    lines.filter((line) => headingOf(line) === null).map((line) => line.trim()),
  ]
  return (candidates.find((texts) => texts.some(Boolean)) ?? []).filter(Boolean).slice(0, maximum)
}

/** Each item with its date in brackets: `**Ann**: Send the deck (Friday)`. */
export function extractActionItems(actionItems: string | null | undefined): string[] {
  return topLevelBullets(linesOf(actionItems)).flatMap((bullet) => {
    if (/^(?:↳|context\s*:)/i.test(bullet)) return []
    const { text, fields } = splitActionItem(bullet)
    const due = dueOf(fields)
    return text ? (due ? `${text} (${due})` : text) : []
  })
}

export function extractNoteLines(notes: string | null | undefined): NoteLine[] {
  return linesOf(notes)
    .map((line): NoteLine => {
      const heading = headingOf(line)
      if (heading !== null) return { text: heading, heading: true, bullet: false }
      const bullet = BULLET.exec(line)?.[2]
      return { text: (bullet ?? line).trim(), heading: false, bullet: bullet !== undefined }
    })
    .filter(({ text }) => text !== '')
}

/** The bullets that are indented as far as the first one. */
function topLevelBullets(lines: string[]): string[] {
  const bullets = lines.flatMap((line) => {
    const [, indent, text = ''] = (headingOf(line) === null && BULLET.exec(line)) || []
    return indent === undefined ? [] : { depth: indent.replaceAll('\t', '    ').length, text: text.trim() }
  })
  return bullets.filter(({ depth, text }) => text && depth <= (bullets[0]?.depth ?? 0)).map(({ text }) => text)
}

function linesOf(markdown: string | null | undefined): string[] {
  return (markdown ?? '').replace(COMMENT, '').split(/\r?\n/)
}

function headingOf(line: string): string | null {
  return HEADING.exec(line)?.[1] ?? BOLD_LINE.exec(line)?.[2]?.trim() ?? null
}
