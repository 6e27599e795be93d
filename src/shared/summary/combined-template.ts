import { applyBlueprintToPrompt, type SummaryBlueprint } from './blueprint'
import { DEFAULT_COMBINED_PROMPT_OFFLINE } from './prompt'
import { withSummaryStyle } from './style-instructions'
import type { SummaryStyle } from './styles'

/** The combined prompt, not yet filled. A blueprint sets the shape of the summary, so it gets no style. */
export function combinedPromptTemplate(blueprint: SummaryBlueprint | null, style: SummaryStyle | null): string {
  return blueprint
    ? applyBlueprintToPrompt(DEFAULT_COMBINED_PROMPT_OFFLINE, blueprint, 'combined')
    : withSummaryStyle(DEFAULT_COMBINED_PROMPT_OFFLINE, style)
}
