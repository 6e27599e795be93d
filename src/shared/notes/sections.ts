import { AI_END, AI_START, cutAtAiBlock, stripAiBlock } from './ai-markers'
import { isSameHeading, readHeadingLine, slug } from './headings'

export interface SectionBody {
  userContent: string
  /** The text of the section's first complete AI block. */
  aiContent: string | null
}

export interface NotesSection extends SectionBody {
  heading: string
  slug: string
  level: number
  /** Counted from 0. */
  headingLine: number
}

/** What stands above the first heading is in no section. */
export function parseSections(markdown: string): NotesSection[] {
  const lines = markdown.split('\n')
  const starts = lines.flatMap((line, headingLine) => {
    const start = readHeadingLine(line)
    return start ? { ...start, slug: slug(start.heading), headingLine } : []
  })
  return starts.map((start, index) => ({
    ...start,
    ...splitBody(lines.slice(start.headingLine + 1, starts[index + 1]?.headingLine).join('\n')),
  }))
}

export function splitBody(body: string): SectionBody {
  const cut = cutAtAiBlock(body)
  if (!cut) return { userContent: body.trim(), aiContent: null }
  return { userContent: `${cut.before}\n${cut.after}`.trim(), aiContent: cut.inside.trim() }
}

/** Puts `text` at the end of a section, in place of its AI block. Notes without that heading come back unchanged. */
export function insertSectionAi(markdown: string, heading: string, text: string): string {
  const sections = parseSections(markdown)
  const index = sections.findIndex((section) => isSameHeading(section.heading, heading))
  const section = sections[index]
  if (!section) return markdown
  const lines = markdown.split('\n')
  const end = sections[index + 1]?.headingLine ?? lines.length
  return [
    lines.slice(0, section.headingLine).join('\n').trimEnd(),
    stripAiBlock(lines.slice(section.headingLine, end).join('\n')).trimEnd(),
    `${AI_START}\n${text.trim()}\n${AI_END}`,
    lines.slice(end).join('\n'),
  ]
    .filter(Boolean)
    .join('\n\n')
}
