import { cutAtAiBlock } from './ai-markers'
import { readHeadingLine, slug } from './headings'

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
