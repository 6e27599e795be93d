/** Takes a stored summary apart into what the page shows in places of its own. */
import { readHeadingLine } from '../../notes/headings'
import { actionItemsFromWriteUp } from '../write-up'
import { inlineKeepBold, plainInline } from './inline-marks'

interface SummaryParts {
  /** Bold stays, between double asterisks; so it does in the decisions. */
  takeaways: string[]
  decisions: string[]
  /** Markdown. */
  rest: string
}

interface Section {
  heading: string | null
  /** The heading's line as it was written. */
  raw: string | null
  lines: string[]
}

const PSEUDO_HEADING = /^\s*(?:\*\*[^*]+\*\*|__[^_]+__)\s*:?\s*$/
const LIST_ITEM = /^(\s*)(?:[-*+•]|\d+[.)])\s+(.*)$/

const TAKEAWAYS = /^key takeaways$/i
const DECISIONS = /^(?:key )?decisions(?: made)?$/i
/** The page has a heading of its own for the whole summary. */
const DROPPED = /^(?:detailed )?summary$/i
const EMPTY_STATEMENT =
  /^(?:none|n\/a|[-–—]|nothing|no(?: \p{L}+){0,2} decisions?(?: were| was)?(?: \p{L}+){0,3}|none (?:were )?(?:made|recorded|mentioned))\.?$/iu

/** `fallback` gives the decisions of a summary that has no section for them. */
export function splitSummary(summary: string | null | undefined, fallback?: string | null): SummaryParts {
  const parts: SummaryParts = { takeaways: [], decisions: [], rest: '' }
  const rest: string[] = []
  let hasDecisionSection = false

  for (const section of summary?.trim() ? splitSections(summary) : []) {
    const heading = section.heading ?? ''
    if (TAKEAWAYS.test(heading) && parts.takeaways.length === 0) parts.takeaways = itemsOf(section)
    else if (DECISIONS.test(heading)) {
      hasDecisionSection = true
      parts.decisions.push(...decisionsOf(section))
    } else {
      if (section.raw !== null && !DROPPED.test(heading)) rest.push(section.raw)
      rest.push(...section.lines)
    }
  }
  parts.rest = rest
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
  if (!hasDecisionSection && fallback) parts.decisions = decisionsFrom(fallback)
  return parts
}

/** Without the tasks that are listed elsewhere, and without a heading that stood above nothing else. */
export function withoutTasks(markdown: string, listedActions: readonly string[]): string {
  const isListed = (line: string) => actionItemsFromWriteUp(line).some(({ action }) => listedActions.includes(action))
  return splitSections(markdown)
    .flatMap(({ raw, lines }) => {
      const others = lines.filter((line) => !isListed(line))
      const isEmptied = others.length < lines.length && !others.some((line) => line.trim())
      return isEmptied ? [] : [...(raw === null ? [] : [raw]), ...others]
    })
    .join('\n')
    .trim()
}

export function opensWithHeading(markdown: string): boolean {
  return headingOf(markdown.split('\n', 1)[0] ?? '') !== null
}

function decisionsFrom(markdown: string): string[] {
  return splitSections(markdown)
    .filter(({ heading }) => heading && DECISIONS.test(heading))
    .flatMap(decisionsOf)
}

function splitSections(markdown: string): Section[] {
  const sections: Section[] = []
  let current: Section = { heading: null, raw: null, lines: [] }
  sections.push(current)
  for (const line of markdown.replace(/\r\n?/g, '\n').split('\n')) {
    const heading = headingOf(line)
    if (heading === null) current.lines.push(line)
    else {
      current = { heading, raw: line, lines: [] }
      sections.push(current)
    }
  }
  return sections
}

function headingOf(line: string): string | null {
  const text = readHeadingLine(line)?.heading ?? (PSEUDO_HEADING.test(line) ? line.trim() : null)
  return text && plainInline(text).replace(/:$/, '').trim()
}

/** The outermost points of a list; without a list every line is one. */
function itemsOf({ lines }: Section): string[] {
  const items = lines.flatMap((line) => {
    const [, indent = '', text = ''] = LIST_ITEM.exec(line) ?? []
    return text ? { indent: indent.replaceAll('\t', '    ').length, text } : []
  })
  const outermost = Math.min(...items.map(({ indent }) => indent)) + 1
  const texts = items.length > 0 ? items.filter(({ indent }) => indent <= outermost).map(({ text }) => text) : lines
  return texts.map((text) => inlineKeepBold(text).trim()).filter(Boolean)
}

function decisionsOf(section: Section): string[] {
  return itemsOf(section).filter((item) => !EMPTY_STATEMENT.test(plainInline(item).trim()))
}
