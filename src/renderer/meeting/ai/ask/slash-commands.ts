/** What "/" offers in the Ask bar. Labels are in the language on screen; prompts are always English. */
import { getT, type MessageKey, type MessageValues } from '@renderer/lib/i18n'
import type { AskPhase } from './types'
import { askWords } from './words'

/**
 * Each phase has six builtin commands, four shared and two of its own, so an empty query shows
 * them all. A seventh would push the last one off the menu.
 */
const MAX_MATCHES = 6

interface CommandContext {
  transcriptLength: number
  notesContent: string
  meetingTitle: string | null
  attendees: string[]
}

export interface SlashCommand {
  name: string
  labelKey: MessageKey<typeof askWords>
  /**
   * Fills the placeholders of the label, and is left out where the label has none.
   */
  labelValues?: MessageValues
  descriptionKey: MessageKey<typeof askWords>
  category: 'builtin' | 'blueprint'
  /** Another word that finds it. */
  shortcut?: string
  /**
   * The search compares this with the phase it is given; `both` passes in either.
   */
  phase: AskPhase | 'both'
  /** Returns the prompt. */
  execute(context: CommandContext): string
}

/** In the order of the menu. */
const BUILTIN_COMMANDS: readonly SlashCommand[] = [
  {
    name: 'summary',
    labelKey: 'meetingAskCmdSummaryLabel',
    descriptionKey: 'meetingAskCmdSummaryHelp',
    category: 'builtin',
    shortcut: 'tldr',
    phase: 'both',
    execute: () => 'Summarise the meeting in at most six bullet points.',
  },
  {
    name: 'actions',
    labelKey: 'meetingAskCmdActionsLabel',
    descriptionKey: 'meetingAskCmdActionsHelp',
    category: 'builtin',
    shortcut: 'todo',
    phase: 'both',
    execute: () => 'List the action items, each with its owner and its due date where they were named.',
  },
  {
    name: 'decisions',
    labelKey: 'meetingAskCmdDecisionsLabel',
    descriptionKey: 'meetingAskCmdDecisionsHelp',
    category: 'builtin',
    phase: 'both',
    execute: () => 'List the decisions that were made, each with the reason that was given.',
  },
  {
    name: 'recent',
    labelKey: 'meetingAskChipSummarizeMinutes',
    labelValues: { minutes: 10 },
    descriptionKey: 'meetingAskCmdRecentHelp',
    category: 'builtin',
    phase: 'during',
    // The 10 is written here and again in `labelValues`. Change both together, or the label names
    // another span than the prompt.
    execute: () => 'Summarise only the last 10 minutes of the transcript in a few bullet points.',
  },
  {
    name: 'questions',
    labelKey: 'meetingAskChipSuggestQuestions',
    descriptionKey: 'meetingAskCmdQuestionsHelp',
    category: 'builtin',
    phase: 'during',
    execute: () => 'Suggest three questions that I could ask now, about what is still unclear or undecided.',
  },
  {
    name: 'email',
    labelKey: 'meetingAskCmdEmailLabel',
    descriptionKey: 'meetingAskCmdEmailHelp',
    category: 'builtin',
    phase: 'after',
    // Joining no attendees gives an empty string, which falls through to "the attendees"; Ana and
    // Ben become "Ana, Ben".
    execute: (context) =>
      `Write a short follow-up e-mail to ${context.attendees.join(', ') || 'the attendees'} about ${nameOf(context)}: a subject line, what was decided, and the next steps with their owners.`,
  },
  {
    name: 'slack',
    labelKey: 'meetingAskCmdSlackLabel',
    descriptionKey: 'meetingAskCmdSlackHelp',
    category: 'builtin',
    phase: 'after',
    execute: (context) =>
      `Write a chat message of at most five lines for colleagues who missed ${nameOf(context)}: the outcome, then the next steps.`,
  },
  {
    name: 'check',
    labelKey: 'meetingAskCmdGapsLabel',
    descriptionKey: 'meetingAskCmdGapsHelp',
    category: 'builtin',
    phase: 'both',
    // The notes travel inside the prompt itself. The placeholder tells the model that there are
    // none, where the prompt would otherwise end after the colon.
    execute: ({ notesContent }) =>
      `List the important points of the transcript that my notes do not mention. My notes:\n\n${notesContent || '(empty)'}`,
  },
]

/**
 * Filters the table by phase and text without ranking, so the matches keep the order of the menu.
 * An empty query finds each command of the phase, because every name contains the empty string.
 */
export function searchCommands(query: string, phase: AskPhase): SlashCommand[] {
  const typed = query.trim().toLowerCase()
  const matches = (command: SlashCommand) =>
    command.name.includes(typed) ||
    commandLabel(command).toLowerCase().includes(typed) ||
    command.shortcut?.startsWith(typed)
  // The cut comes after the filter; the other way round, commands of the wrong phase would use up
  // places.
  return BUILTIN_COMMANDS.filter((command) => [phase, 'both'].includes(command.phase) && matches(command)).slice(
    0,
    MAX_MATCHES,
  )
}

/**
 * The table holds only keys, and the text is looked up on each call, for the menu as well as for
 * the search.
 */
export function commandLabel({ labelKey, labelValues }: SlashCommand): string {
  return getT(askWords).t(labelKey, labelValues)
}

export function commandDescription({ descriptionKey }: SlashCommand): string {
  return getT(askWords).t(descriptionKey)
}

/**
 * Gives a phrase that fits in the middle of a sentence. A null title and an empty one both become
 * "this meeting", so no prompt holds empty quotation marks.
 */
function nameOf({ meetingTitle }: CommandContext): string {
  return meetingTitle ? `the meeting "${meetingTitle}"` : 'this meeting'
}
