import { fold } from '../text/fold'

const HEADING_LINE = /^(#{1,6})\s+(\S.*)$/

export function readHeadingLine(line: string): { heading: string; level: number } | null {
  const [, hashes, heading] = HEADING_LINE.exec(line.trimEnd()) ?? []
  return hashes && heading ? { heading, level: hashes.length } : null
}

export function extractHeadings(markdown: string): string[] {
  return markdown.split('\n').flatMap((line) => readHeadingLine(line)?.heading ?? [])
}

/** Whatever the case, the spaces and the punctuation, in any script. */
export function isSameHeading(a: string, b: string): boolean {
  return (fold(a) || a.trim()) === (fold(b) || b.trim())
}

/** What a template puts into empty notes. Empty when it has no headings. */
export function buildScaffold(sections: readonly { heading: string }[]): string {
  return sections
    .map(({ heading }) => heading.trim())
    .filter(Boolean)
    .map((heading) => `# ${heading}`)
    .join('\n\n')
}

/** Appends the template's headings that the notes lack. */
export function smartMergeHeadings(currentMarkdown: string, blueprintHeadings: readonly string[]): string {
  const present = extractHeadings(currentMarkdown)
  const missing = blueprintHeadings.filter((heading) => !present.some((other) => isSameHeading(heading, other)))
  const scaffold = buildScaffold(missing.map((heading) => ({ heading })))
  return scaffold ? [currentMarkdown.trimEnd(), scaffold].filter(Boolean).join('\n\n') : currentMarkdown
}

/** "#Word" at the start of a line becomes "# Word". "#12" is a number and stays. */
export function fixHeadingShorthand(markdown: string): string {
  return markdown.replace(/^(#{1,6})(?=\p{L})/gmu, '$1 ')
}
