import { applyBlueprintToPrompt, type SummaryBlueprint } from './blueprint'
import { DEFAULT_COMBINED_PROMPT_OFFLINE } from './prompt'
import { withSummaryStyle } from './style-instructions'
import type { SummaryStyle } from './styles'

/** The combined prompt, not yet filled. The sections of a blueprint set the shape of the summary, so they go before the style. */
export function combinedPromptTemplate(blueprint: SummaryBlueprint | null, style: SummaryStyle | null): string {
  return blueprint?.sections.length
    ? applyBlueprintToPrompt(DEFAULT_COMBINED_PROMPT_OFFLINE, blueprint, 'combined')
    : withSummaryStyle(DEFAULT_COMBINED_PROMPT_OFFLINE, style)
}
