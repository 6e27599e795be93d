/*
 * Holds the prompts that an account can be given to begin with. The list is written in parts only,
 * and the full text of each prompt is built from those parts once, when the module loads, so the
 * two forms cannot drift apart. The seeding route compares these entries with the user's prompts
 * by `name` and inserts those it does not find.
 */
import type { PromptCreateInput } from '@shared/cloud/prompts'
import { buildRawTemplate } from '@shared/text/prompt-template'

/**
 * Each `name` must be unique here and keep to lower-case letters, digits and hyphens, since
 * seeding inserts it without the check that a request body goes through. Changing a name makes the
 * entry a new prompt: accounts that were seeded before get it beside the old one when they seed
 * again.
 */
const STARTERS: Omit<PromptCreateInput, 'templateRaw'>[] = [
  {
    name: 'decisions',
    displayName: 'What was decided',
    description: 'Each decision, with who made it and why.',
    category: 'extraction',
    task: 'List the decisions that were made. Leave out what was only discussed.',
    outputFormat: 'One line for each decision, with who made it and the reason in a few words.',
    constraints: 'If nothing was decided, say so.',
  },
  {
    name: 'promises',
    displayName: 'Who promised what',
    description: 'Open promises, sorted by person.',
    category: 'extraction',
    task: 'List what each person promised to do, and by when.',
    outputFormat: 'A heading for each person, and a bullet for each promise.',
    constraints: 'Only promises that somebody really made.',
  },
  {
    name: 'follow-up',
    displayName: 'Follow-up e-mail',
    description: 'A short e-mail to everybody who was there.',
    category: 'writing',
    task: 'Write a short follow-up e-mail to the people in the meeting: what was agreed, and who does what next.',
    constraints: 'At most 150 words. Friendly and plain.',
  },
  {
    name: 'explain',
    displayName: 'Explain it simply',
    description: 'For somebody who was not there.',
    category: 'explanation',
    task: 'Explain this to somebody who was not there and does not know the subject.',
    constraints: 'No jargon. Short sentences.',
  },
  {
    name: 'open-questions',
    displayName: 'Open questions',
    description: 'What was asked and never answered.',
    category: 'analysis',
    task: 'List the questions that were raised and not answered.',
    outputFormat: 'One bullet for each question, with who asked it.',
  },
  {
    name: 'other-side',
    displayName: 'The other side',
    description: 'What speaks against the plan.',
    category: 'review',
    role: 'You are a careful colleague who wants the plan to work.',
    task: 'Name the weak points of what was planned, and what could be done about each.',
    constraints: 'At most five points, the most important first.',
  },
]

/** What every account may start with. */
export const STARTER_PROMPTS: PromptCreateInput[] = STARTERS.map((starter) => ({
  ...starter,
  templateRaw: buildRawTemplate(starter),
}))
