import { readHeadingLine } from '../notes/headings'
import type { MeetingFacts } from './helper'

const MAX_USER_NOTES_CHARS = 1500

/** Without "/no_think" the model spends its tokens on thoughts, and the JSON comes empty or cut off. */
export const JSON_ONLY_RULE = 'Output ONLY the JSON object. First character must be {. /no_think'

/** The title and the attendees, where there are any, then the sections that are not empty. */
export function buildQuestion({ meetingTitle, attendees = [] }: MeetingFacts, ...sections: string[]): string {
  const facts = [labelled('Meeting Title', meetingTitle), labelled('Attendees', attendees.join(', '))]
  return [...facts, ...sections].filter(Boolean).join('\n\n')
}

/** Empty for a blank text. */
export function labelled(label: string, text = ''): string {
  return text.trim() && `**${label}:** ${text.trim()}`
}

export function fenced(label: string, text: string): string {
  return `**${label}:**\n\`\`\`\n${text}\n\`\`\``
}

/** The headings of the notes, or without any the notes themselves; of a long text, its end. */
export function boundUserNotes(notes: string): string {
  const headings = notes
    .split('\n')
    .map((line) => line.trim())
    .filter(readHeadingLine)
  return (headings.join('\n') || notes.trim() || '(empty)').slice(-MAX_USER_NOTES_CHARS)
}
