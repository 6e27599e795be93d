/** A write-up is the person's notes with the model's additions between markers. */
import type { ParsedActionItem } from './action-items'
import { withoutCodeFence } from './answer-text'

const NEEDLESS_LINE_RE = /^\s*(?:\*\*(?:meeting title|attendees|date)\s*:\*\*.*|[-*]\s*)$/i
const TASK_RE = /^\s*[-*]\s*\[([ xX]?)\]\s+(.*?)(?:\(([^()]*)\))?\s*$/

const NOT_THE_PERSONS_WORDS = [
  /<!--\s*ai-start\s*-->[\s\S]*?<!--\s*ai-end\s*-->/g,
  /<!--\s*ai-(?:start|end)\s*-->/g,
  /!\[[^\]]*\]\((?:data:image|\/media\/note-picture)\/[^)]*\)/gi,
  /<img\b[^>]*>/gi,
  /data:image\/[\w.+-]+;base64,[\w+/=]+/gi,
  /\[screenshot\]/g,
  /^[ \t*_(]*no (?:manual )?notes(?: (?:were )?(?:taken|provided))?(?:\. your recording and transcript were saved)?[ \t*_).]*$\n?/gim,
]

export function ownNotesForSummary(raw: string | null | undefined): string {
  return NOT_THE_PERSONS_WORDS.reduce((text, pattern) => text.replace(pattern, ''), raw ?? '')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}

/** Never drops or changes a line that stands in the person's notes. */
export function tidyWriteUp(answer: string, ownNotes = ''): string {
  const ownLines = new Set(ownNotes.split('\n').map((line) => line.trim()))
  const text = answer.replaceAll('\r\n', '\n').trim()
  // Without an opening fence, a closing one belongs to a code block of the notes.
  return (text.startsWith('```') ? withoutCodeFence(text) : text)
    .split('\n')
    .flatMap((line) => {
      if (ownLines.has(line.trim())) return line
      return NEEDLESS_LINE_RE.test(line) ? [] : line.replace(/^(\s*)[*+•]\s+/, '$1- ')
    })
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}

/** Reads `- [ ] action (owner, others)`. The person may have ticked it in their notes. */
export function actionItemsFromWriteUp(writeUp: string): ParsedActionItem[] {
  return writeUp.split('\n').flatMap((line) => {
    const [, box = '', text = '', owners = ''] = TASK_RE.exec(line) ?? []
    const action = text.replaceAll('**', '').trim()
    if (!action) return []
    const owner = owners.split(',')[0]?.trim() ?? ''
    return { owner, action, due: '', priority: 'Medium', ...(box.trim() && { done: true }) }
  })
}

export function actionItemsMarkdownOf(items: ParsedActionItem[]): string {
  return items.map(({ owner, action }) => (owner ? `- **${owner}**: ${action}` : `- ${action}`)).join('\n')
}
