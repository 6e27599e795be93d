/** Brings the bullets of the Summary section into one shape. */

const TAKEAWAY_LIMIT = 6

/**
 * The mark needs a space after it, so a line that opens with bold text is not taken for a bullet.
 */
const BULLET_RE = /^([ \t]*)[-*+•][ \t]+(.*)$/
/**
 * The lookahead consumes nothing, so the blocks join again without a separator.
 */
const SUB_HEADING_RE = /^(?=## )/m
const LABEL_BULLET_RE = /^- \*\*([^*]+?)(?::\*\*|\*\*\s*:)\s*(.*)$/
const ABBREVIATION_RE = /(?:^|[\s(])(?:Mr|Mrs|Ms|Dr|Prof|St|No|Nr|Inc|Ltd|vs|approx|e\.g|i\.e|(?:\p{Lu}\.)+\p{Lu})\.$/u
const SENTENCE_GAP_RE = /(?<=[.!?]["'”’)\]]?)\s+(?=["'“‘(]?[\p{Lu}\d])/u

export function polishSummary(body: string): string {
  // This has to come first, because the steps below recognise a top-level bullet only by "- " at
  // the start of the line.
  return normaliseBullets(body)
    .split(SUB_HEADING_RE)
    .map((block) =>
      /^## .*(?:takeaway|key points|highlights)/i.test(block) ? polishTakeaways(block) : groupLabelledBullets(block),
    )
    .join('')
}

/** Every bullet gets a dash, and two spaces for each level. */
export function normaliseBullets(body: string): string {
  const lines = body.split('\n').map((line) => {
    const [, indent, text] = BULLET_RE.exec(line) ?? []
    return { line, text, indent: indent?.replaceAll('\t', '    ').length }
  })
  const indents = [...new Set(lines.flatMap(({ indent }) => indent ?? []))].sort((a, b) => a - b)
  // The two smallest indents set the size of a level. With indents 0, 4 and 8 a level is 4 wide,
  // so 8 gives level 2 and four spaces.
  const [base = 0, next = base + 2] = indents
  return lines
    .map(({ line, text, indent }) =>
      indent === undefined ? line : `${'  '.repeat(Math.round((indent - base) / (next - base)))}- ${text}`,
    )
    .join('\n')
}

function polishTakeaways(block: string): string {
  let count = 0
  // Nested bullets are dropped and so is the seventh takeaway, while lines that are no bullets
  // stay.
  return block
    .split('\n')
    .filter((line) => (line.startsWith('- ') ? ++count <= TAKEAWAY_LIMIT : !BULLET_RE.test(line)))
    .map((line) => line.replace(LABEL_BULLET_RE, '- $1: $2').trimEnd())
    .join('\n')
}

function groupLabelledBullets(block: string): string {
  return block
    .split('\n')
    .flatMap((line) => {
      const [, label, text = ''] = LABEL_BULLET_RE.exec(line) ?? []
      if (!label) return line
      const title = label.trim().replace(/^\((.*)\)$/, '$1')
      return [`- **${title}:**`, ...sentencesOf(text).map((sentence) => `  - ${sentence}`)]
    })
    .join('\n')
}

function sentencesOf(text: string): string[] {
  const sentences: string[] = []
  for (const piece of text.trim().split(SENTENCE_GAP_RE).filter(Boolean)) {
    const isContinued = ABBREVIATION_RE.test(sentences.at(-1) ?? '')
    // "Ask Dr. Kim. She agreed." is first cut after "Dr."; that piece is taken back and joined,
    // which leaves two sentences.
    sentences.push(isContinued ? `${sentences.pop()} ${piece}` : piece)
  }
  return sentences
}
