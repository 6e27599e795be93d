/*
 * Adds short guidance for the chosen summary style to a prompt. `withSummaryStyle` looks the style
 * up in `INSTRUCTIONS` and sets its text as a list item before the verbosity placeholder. It
 * therefore has to run while that placeholder is still in the prompt, or the text lands elsewhere.
 */
import { insertBefore } from './blueprint'
import type { SummaryStyle } from './styles'

const CONVERSATION_STYLE_INSTRUCTION =
  'This is a conversation, not a work meeting. In the Summary, tell what each person shared, in the order in which it came up. Do not look for decisions where none were made.'
const ACTION_ITEMS_STYLE_INSTRUCTION =
  'The reader mainly wants the tasks. Keep the Summary to the decisions, and list every task with its owner and its date under Action items.'
const STUDY_NOTES_STYLE_INSTRUCTION =
  'The reader wants to learn from this. In the Detailed Summary, explain each concept with its definition and the examples that were given.'
const INTERVIEW_STYLE_INSTRUCTION =
  'This is an interview. In the Detailed Summary, write each main question in bold, with the answer under it.'
export const BRIEF_STYLE_INSTRUCTION =
  'Be brief: write at most three Key Takeaways, and one short line for each topic of the Detailed Summary.'

/**
 * The `Record` type makes a new style a type error until it has an entry here. Null leaves the
 * prompt as it is.
 */
const INSTRUCTIONS: Record<SummaryStyle, string | null> = {
  auto: null,
  meeting_notes: null,
  conversation: CONVERSATION_STYLE_INSTRUCTION,
  action_items: ACTION_ITEMS_STYLE_INSTRUCTION,
  study_notes: STUDY_NOTES_STYLE_INSTRUCTION,
  interview: INTERVIEW_STYLE_INSTRUCTION,
  brief: BRIEF_STYLE_INSTRUCTION,
}

function summaryStyleInstruction(style: SummaryStyle): string | null {
  return INSTRUCTIONS[style]
}

/** The instruction becomes the last rule of the combined prompt. */
export function withSummaryStyle(prompt: string, style: SummaryStyle | null): string {
  const instruction = style && summaryStyleInstruction(style)
  if (!instruction) return prompt
  // Without a place to insert, the instruction follows the prompt as a paragraph of its own.
  return insertBefore(prompt, '{{VERBOSITY_INSTRUCTIONS}}', `- ${instruction}\n`) ?? `${prompt}\n\n${instruction}`
}
