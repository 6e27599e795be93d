/** High first. */
export const IMPORTANCES = ['High', 'Medium', 'Low'] as const

export type Importance = (typeof IMPORTANCES)[number]

export interface QuorvelTopicTag {
  label: string
  tooltip: string
  importance: Importance
  mentions: number
}

/**
 * Applied after sorting, so the least important topics are the ones cut.
 */
const LOCAL_TOPIC_LIMIT = 8

export function parseTopicTags(section: string): QuorvelTopicTag[] {
  // The heading goes first, then each line that starts with a number opens a new block.
  const blocks = section.replace(/^\s*#+\s*Topics.*/i, '').split(/^[ \t]*\d+\.?\s+/m)
  return blocks.flatMap((block) => {
    // A topic may also open with its name in bold: `**Hiring:**` gives "Hiring". A block without a
    // label is skipped.
    const label = readField(block, 'Label') ?? /^\s*\*\*(.+?):?\*\*/.exec(block)?.[1]?.trim()
    if (!label) return []
    // Only the first word counts, and its case matters: "High (urgent)" is High, but "high" falls
    // back to Medium.
    const importance = readField(block, 'Importance')?.match(/^\w+/)?.[0]
    return {
      label,
      tooltip: readField(block, 'Tooltip') ?? '',
      importance: IMPORTANCES.find((value) => value === importance) ?? 'Medium',
      mentions: Number(readField(block, 'Mentions')?.match(/^\d+/)?.[0] ?? 0),
    }
  })
}

/** Writes the topics again: each once, the most important first. */
export function polishTopics(body: string): string {
  const tags = parseTopicTags(body).map((tag) => ({ ...tag, label: tag.label.replace(/[*_`]/g, '').trim() }))
  if (tags.length === 0) return body
  const keys = tags.map((tag) => tag.label.toLowerCase())
  // `keys` follows the order of `tags`, so duplicates must go before the sort. The first of them
  // stays, even if a later one is more important.
  const blocks = tags
    .filter((tag, index) => tag.label && keys.indexOf(tag.label.toLowerCase()) === index)
    .sort((a, b) => IMPORTANCES.indexOf(a.importance) - IMPORTANCES.indexOf(b.importance))
    .slice(0, LOCAL_TOPIC_LIMIT)
    .map(writeTopic)
  return `\n${blocks.join('\n\n')}\n`
}

function writeTopic({ label, tooltip, importance, mentions }: QuorvelTopicTag, index: number): string {
  const number = `${index + 1}. `
  const fields = [
    `**Label:** ${label}`,
    ...(tooltip ? [`**Tooltip:** ${tooltip}`] : []),
    `**Importance:** ${importance}`,
    `**Mentions:** ${mentions}`,
  ]
  // Further fields are indented by the width of the number, three spaces after "1. ", which keeps
  // them inside the list item.
  return number + fields.join(`\n${' '.repeat(number.length)}`)
}

function readField(block: string, name: string): string | undefined {
  return new RegExp(`\\*\\*${name}:\\*\\*(.*)`, 'i').exec(block)?.[1]?.trim()
}
