import type { ActionItem, TopicTag } from '../cloud/transcripts'
import { type ParsedActionItem, polishActionItems, saysNoActionItems, takeSameItems, typedInto } from './action-items'
import { parseQuorvelLLMOutput } from './parse'

/** What a language model found in a whole transcript, as the account stores it. */
export interface Analysis {
  oneLiner: string | null
  summaryMarkdown: string
  suggestedName: string | null
  sentimentMarkdown: string | null
  topicTags: TopicTag[]
  actionItems: ActionItem[]
}

/** `earlierItems` are those of the recording by now: some may have been ticked while the model wrote. */
export function readAnalysis(answer: string, earlierItems: readonly ActionItem[]): Analysis {
  const parsed = parseQuorvelLLMOutput(answer)
  // Items in an odd form can't be ticked, and must not be lost either.
  const itemsText = parsed.actionItemsMarkdown.replace(/^#.*\n?/, '')
  const unreadItems = parsed.actionItems.length === 0 && !saysNoActionItems(itemsText) ? parsed.actionItemsMarkdown : ''
  return {
    oneLiner: parsed.oneLinerSummary || null,
    // A model may leave out the headings, and still have written a summary.
    summaryMarkdown: parsed.summaryMarkdown ? `${parsed.summaryMarkdown}\n\n${unreadItems}`.trim() : answer,
    suggestedName: parsed.suggestedTranscriptName || null,
    sentimentMarkdown: parsed.sentimentMarkdown || null,
    topicTags: parsed.topicTags,
    actionItems: toActionItems(polishActionItems(parsed.actionItems), earlierItems),
  }
}

/**
 * For a new list that was written elsewhere: an item that the present one has too is as done as it is there, and keeps its
 * key and what a person typed. No other item gets that key: whoever still sees the present list would tick the wrong one.
 */
export function withPresentTicks(items: readonly ActionItem[], present: readonly ActionItem[] = []): ActionItem[] {
  const sameItems = takeSameItems(items, [...present])
  return items.map((item, index) => {
    const same = sameItems[index]
    if (same) return { ...item, ...typedInto(same), key: same.key, done: same.done }
    return present.some(({ key }) => key === item.key) ? { ...item, key: crypto.randomUUID() } : item
  })
}

/** What was done before stays done, and keeps its key and what a person typed. */
export function toActionItems(parsed: ParsedActionItem[], earlierItems: readonly ActionItem[] = []): ActionItem[] {
  const sameItems = takeSameItems(parsed, [...earlierItems])
  return parsed.map(({ action, owner, due, priority, done: isTicked = false }, index) => {
    const same = sameItems[index]
    const { key = crypto.randomUUID(), done = isTicked } = same ?? {}
    return { key, action, owner: owner || null, due: due || null, done, priority, ...(same && typedInto(same)) }
  })
}
