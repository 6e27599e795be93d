/** Turns a model's answer into the fields of a recording's enrichment row. */
import type { LocalEnrichment } from '@main/database/local/enrichment'
import type { SpeakerNames } from '@shared/speakers/names'
import { nameActionItemOwner, polishActionItems } from '@shared/summary/action-items'
import { parseQuorvelLLMOutput } from '@shared/summary/parse'
import { actionItemsFromWriteUp, actionItemsMarkdownOf } from '@shared/summary/write-up'

const AI_MARKER_RE = /<!--\s*ai-(?:start|end)\s*-->\n?/g

export function enrichmentOfSummary(polishedAnswer: string, names: SpeakerNames = {}): Partial<LocalEnrichment> {
  const parsed = parseQuorvelLLMOutput(polishedAnswer)
  const actionItems = parsed.actionItems.map((item) =>
    /\bSpeaker [A-Z]/.test(item.owner)
      ? { ...item, owner: nameActionItemOwner(item.owner, names), writtenOwner: item.owner }
      : item,
  )
  return {
    oneLinerSummary: parsed.oneLinerSummary || null,
    suggestedTranscriptName: parsed.suggestedTranscriptName || null,
    summaryMarkdown: parsed.summaryMarkdown || null,
    topicsMarkdown: parsed.topicsMarkdown || null,
    sentimentMarkdown: parsed.sentimentMarkdown || null,
    actionItemsMarkdown: parsed.actionItemsMarkdown || null,
    topicTags: parsed.topicTags,
    topicLabels: parsed.topicLabels,
    parsedActionItems: polishActionItems(actionItems),
  }
}

export function enrichmentOfWriteUp(writeUp: string) {
  const items = actionItemsFromWriteUp(writeUp)
  return {
    summaryMarkdown: writeUp
      .replace(AI_MARKER_RE, '')
      .replace(/\n{3,}/g, '\n\n')
      .trim(),
    actionItemsMarkdown: actionItemsMarkdownOf(items) || null,
    parsedActionItems: items,
  }
}
