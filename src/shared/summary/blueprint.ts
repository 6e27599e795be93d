/** A notes template, and how it shapes a prompt. */
import type { TemplateFields } from '../cloud/templates'

/**
 * The headings and their order decide the sections that the model is asked to write. Without any
 * section the blueprint changes nothing, even when it has a context.
 */
export interface SummaryBlueprint {
  name: string
  meetingContext: string
  sections: { heading: string; description?: string }[]
}

/**
 * Only `combined` has a layout of its own. The other two kinds go through the same branch.
 */
type PromptKind = 'combined' | 'from-notes' | 'meeting-enhance'

/**
 * It both marks the place in the prompt for a blueprint and betrays an answer that repeats its
 * instructions, which `localSummaryProblem` refuses.
 */
export const NOTES_LABEL = "THE PERSON'S NOTES:"

export function blueprintOf({
  name,
  meeting_context,
  sections_json,
}: Omit<TemplateFields, 'emoji' | 'category'>): SummaryBlueprint {
  return { name, meetingContext: meeting_context, sections: sections_json }
}

/** Call it before the prompt is filled, so that a transcript's own words can't be taken for a place in it. */
export function applyBlueprintToPrompt(prompt: string, blueprint: SummaryBlueprint | null, kind: PromptKind): string {
  if (!blueprint?.sections.length) return prompt
  const context = blueprint.meetingContext.trim()
  const list = blueprint.sections
    .map(({ heading, description = '' }, index) => `${index + 1}. **${heading.trim()}**: ${description.trim()}`)
    .join('\n')

  if (kind === 'combined') {
    const instruction =
      'In the Summary section, after Key Takeaways, write these headings at level "##", in this order, in place of Detailed Summary, with bullets under each, and write "N/A" under a heading whose topic was not discussed.'
    // An empty context is dropped here, so that it leaves no blank line between the other two.
    const lines = [`## Meeting type: ${blueprint.name}`, context, instruction].filter(Boolean)
    const block = withoutPlaceholders(`${lines.join('\n')}\n\n${list}\n\n`)
    return insertBefore(prompt, /^# Topics/m, block) ?? `${prompt}\n\n${block}`
  }
  const instruction =
    'Structure the output using these sections in order, and write "N/A" under a section whose topic was not discussed.'
  const block = withoutPlaceholders(
    `## Meeting Type Context\n${context}\n\n## Required Sections\n${instruction}\n\n${list}\n\n`,
  )
  // The offline notes prompt has no `USER PROMPT`, so there the block lands right above the
  // person's notes.
  return (
    insertBefore(prompt, 'USER PROMPT', `\n${block}`) ??
    insertBefore(prompt, NOTES_LABEL, block) ??
    `${prompt}\n\n${block}`
  )
}

/** Returns null when `prompt` has no such place. */
export function insertBefore(prompt: string, place: string | RegExp, text: string): string | null {
  const at = typeof place === 'string' ? prompt.indexOf(place) : prompt.search(place)
  // Slicing puts `text` in as it is, where `replace` would read a `$&` in it as a pattern.
  return at < 0 ? null : prompt.slice(0, at) + text + prompt.slice(at)
}

/**
 * A template's `{{transcript}}` becomes `transcript` and can't be filled later. Single braces
 * stay.
 */
function withoutPlaceholders(text: string): string {
  return text.replace(/\{{2,}|\}{2,}/g, '')
}
