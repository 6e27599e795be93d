/** Reads the answer to the combined prompt. */
import { type ParsedActionItem, parseActionItems } from './action-items'
import { unquote } from './answer-text'
import { parseTopicTags, type QuorvelTopicTag } from './topics'

/** Each `…Markdown` is a section with its heading, and empty when the answer has none. */
interface QuorvelLLMResult {
  oneLinerSummary: string
  suggestedTranscriptName: string
  summaryMarkdown: string
  topicsMarkdown: string
  sentimentMarkdown: string
  actionItemsMarkdown: string
  topicTags: QuorvelTopicTag[]
  topicLabels: string[]
  actionItems: ParsedActionItem[]
}

const SECTION_NAMES = {
  oneLiner: /^one[- ]?liner\b/i,
  name: /^suggested transcript name\b/i,
  summary: /^summary\b/i,
  topics: /^topics\b/i,
  sentiment: /^sentiment\b/i,
  actionItems: /^action items?\b/i,
}

export type SectionName = keyof typeof SECTION_NAMES

export function parseQuorvelLLMOutput(answer: string): QuorvelLLMResult {
  const { oneLiner = '', name = '', summary = '', topics = '', sentiment = '', actionItems = '' } = findSections(answer)
  const topicTags = parseTopicTags(topics)
  return {
    oneLinerSummary: extractLabeledValue(oneLiner, 'One-liner'),
    suggestedTranscriptName: extractLabeledValue(name, 'Name'),
    summaryMarkdown: summary,
    topicsMarkdown: topics,
    sentimentMarkdown: sentiment,
    actionItemsMarkdown: actionItems,
    topicTags,
    topicLabels: topicTags.map((tag) => tag.label),
    actionItems: parseActionItems(actionItems),
  }
}

/** The section that a heading with this text begins. */
export function sectionNameOf(headingText: string): SectionName | undefined {
  return (Object.keys(SECTION_NAMES) as SectionName[]).find((name) => SECTION_NAMES[name].test(headingText.trim()))
}

/** The value of `- **Label:** value`, else the section's first line. An unfilled `<placeholder>` gives "". */
export function extractLabeledValue(section: string, label: string): string {
  const lines = section
    .replace(/^\s*#.*/, '')
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
  const labelled = new RegExp(`^(?:[-*]\\s*)?(?:\\*\\*)?${label}\\b[:：]?(?:\\*\\*)?[:：]?\\s*(.+)`, 'i')
  const found = lines.map((line) => labelled.exec(line)?.[1]).find((value) => value && !/^[:：*]+$/.test(value))
  const value = unquote(
    found ?? (lines[0] ?? '').replace(/^[-*]\s+/, '').replace(/^\*\*[^*]+(?:[:：]\*\*|\*\*[:：])/, ''),
  )
  return /^<.*>\.?$/.test(value) ? '' : value.replace(/^<|>$/g, '').trim()
}

function findSections(answer: string): Partial<Record<SectionName, string>> {
  const headings = [...answer.matchAll(/^[ \t]*(#+)[ \t]*(.*)/gm)].flatMap(({ 1: marks = '', 2: text = '', index }) => {
    const name = sectionNameOf(text)
    return name ? { name, level: marks.length, index } : []
  })
  // A notes template may have an "## Action items" of its own inside the summary, which must not end there.
  const starts = headings.filter(
    ({ name, level }) => level === 1 || !headings.some((other) => other.name === name && other.level === 1),
  )
  const sections: Partial<Record<SectionName, string>> = {}
  for (const [position, { name, index }] of starts.entries()) {
    const text = answer.slice(index, starts[position + 1]?.index).trim()
    sections[name] = sections[name] ? `${sections[name]}\n\n${text}` : text
  }
  return sections
}
