/** A meeting's enhanced notes: the person's own lines as they typed them, with a model's additions between them. */
import { AI_END, AI_START, markAiLines, stripAiMarkers, stripAllAiBlocks } from '../notes/ai-markers'
import { fold } from '../text/fold'
import { withoutThoughts } from './answer-text'
import type { SummaryBlueprint } from './blueprint'
import { type BuiltSummaryPrompt, buildSummaryPrompt } from './build-prompt'
import { localSummaryProblem } from './check'
import { localizeNotesHeadings } from './notes-headings'
import { parseQuorvelLLMOutput } from './parse'
import { polishLocalSummaryOutput } from './polish'
import type { SummaryWishes } from './prompt'
import { ownNotesForSummary, tidyWriteUp } from './write-up'

const MARKER = /<!--\s*ai-(?:start|end)\s*-->\n?/g
const LIST_MARKER = /^\s*(?:[-*+]|\d+[.)])\s+(?:\[[ xX]\]\s+)?/
const HEADING = /^#{1,6}\s/
const PICTURE = /!\[[^\]\n]*\]\([^)\s]*(?: "[^"\n]*")?\)/g
const TIME_STAMP = /\[~[\d:]+\]/g

export interface NotesRequest {
  title: string
  notes: string
  transcriptText: string
  blueprint: SummaryBlueprint | null
}

export function buildNotesPrompt(
  { title, notes, transcriptText, blueprint }: NotesRequest,
  wishes: SummaryWishes,
): BuiltSummaryPrompt {
  return buildSummaryPrompt({
    ...wishes,
    meetingTitle: title,
    notes: ownNotesForSummary(notes),
    transcriptText,
    blueprint,
  })
}

/**
 * The Markdown in a model's answer to `buildNotesPrompt`. Throws, with the reason, when the answer is of no use.
 * `language` is that of the transcript.
 */
export function readNotesAnswer(answer: string, language?: string | null): string {
  const problem = localSummaryProblem(answer, 'write-up')
  if (problem) throw new Error(problem)
  const text = withoutThoughts(answer)
  // Without notes of the person's the answer is a whole summary, whose name, topics and sentiment are no notes.
  const { oneLinerSummary, summaryMarkdown, actionItems } = parseQuorvelLLMOutput(polishLocalSummaryOutput(text))
  if (!oneLinerSummary || !summaryMarkdown) return text.trim()
  const tasks = actionItems.map(({ action, owner }) => `- [ ] ${action}${owner && ` (${owner})`}`)
  const notes = [summaryMarkdown, ...(tasks.length > 0 ? ['## Action items', tasks.join('\n')] : [])].join('\n\n')
  // A summary always has English headings, by which it is parsed. In notes they are read by a person.
  return localizeNotesHeadings(notes, language)
}

/**
 * A model drops and rewords lines, and forgets markers. So only its additions are taken from `writeUp`: each goes under
 * the line of `notes` that it follows there. `notesThen` are the notes that the model was given, if they have changed
 * since: a line that is gone is no addition.
 */
export function mergeWriteUp(notes: string, writeUp: string, notesThen = ''): string {
  const ownLines = notes.trim().split('\n')
  const shownKeys = new Set(ownNotesForSummary(notes).split('\n').map(placeKeyOf))
  const keys = ownLines.map(placeKeyOf).map((key) => (shownKeys.has(key) ? key : ''))
  const keysThen = notesThen.split('\n').map(placeKeyOf)
  const additions = new Map<number, string[]>()
  let place = -1
  const written = tidyWriteUp(writeUp.replace(MARKER, '').replace(PICTURE, ''), notes).split('\n')
  const wordKeys = written.map(keyOf)
  written.forEach((line, index) => {
    const key = placeKeyOf(line)
    if (key && !keys.includes(key) && keysThen.includes(key)) return
    const found = keys.indexOf(key, place + 1)
    // A model also adds rules and code of its own, before lines of the person's that stand above theirs.
    const comesNext = () =>
      found >= 0 && !keys.slice(place + 1, found).some((above) => above && wordKeys.includes(above, index + 1))
    const isOwn = wordKeys[index] ? keys.includes(key) : key !== '' && comesNext()
    if (isOwn) place = Math.max(place, found)
    else additions.set(place, [...(additions.get(place) ?? []), line])
  })
  // The last addition may open new sections, which must not take in the lines that the model left out.
  const closing = blockOf(additions.get(place))
  additions.delete(place)
  const body = ownLines.flatMap((line, index) => [line, ...blockOf(additions.get(index))])
  return [...blockOf(additions.get(-1)), ...body, ...closing].join('\n').trim()
}

/** Marks what a model wrote in its rewrite of `notes`. Models lose the markers, so only lines that it kept are the person's. */
export function markRewrite(notes: string, rewritten: string): string {
  const ownKeys = new Set(stripAllAiBlocks(notes).split('\n').map(keyOf))
  return markAiLines(stripAiMarkers(rewritten), (line) => {
    const key = keyOf(line)
    return key ? ownKeys.has(key) : undefined
  })
}

function blockOf(lines: string[] = []): string[] {
  const text = lines
    .join('\n')
    .replace(/^\s*\n/, '')
    .trimEnd()
  if (!text) return []
  return [...(HEADING.test(text) ? [''] : []), AI_START, text, AI_END]
}

/** The same for a line in another kind of list, or with another picture or time. */
export function keyOf(line: string): string {
  return fold(line.replace(PICTURE, '').replace(TIME_STAMP, '').replace(LIST_MARKER, ''))
}

/** A line without words, such as a rule, a bare time or the fence of a block of code, is known by its signs. */
function placeKeyOf(line: string): string {
  return keyOf(line) || line.replace(PICTURE, '').trim()
}
