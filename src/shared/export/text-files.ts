/** Exports that are text: for people (Text, Markdown) and for players (SubRip). */
import { printableLine } from '../text/printable'
import { longClock } from '../time/clock'
import { type Milliseconds, SECOND } from '../time/durations'
import type { TranscriptContentForExport } from './content'
import { buildLocalExportDocument, type ExportDocument } from './document'
import type { ExportOptions } from './options'
import { nameOf, type TimedTurn } from './turns'

interface Cue {
  start: Milliseconds
  end: Milliseconds
  /** One line. */
  text: string
}

/** Of a line whose end is not known. */
const LONGEST_GUESSED_CUE = 5 * SECOND

export function buildLocalExport(
  content: TranscriptContentForExport,
  format: string,
  options: ExportOptions = {},
): string {
  switch (format) {
    case 'txt':
      return buildText(buildLocalExportDocument(content, options))
    case 'md':
      return buildMarkdown(buildLocalExportDocument(content, options))
    case 'srt':
      return buildSrt(content, options)
    default:
      throw new Error(`${format} is not built on this computer as text`)
  }
}

function buildSrt(content: TranscriptContentForExport, { includeTranscript = true }: ExportOptions): string {
  if (!includeTranscript) return ''
  return cuesOf(content)
    .map(({ start, end, text }, index) => `${index + 1}\n${cueTime(start)} --> ${cueTime(end)}\n${text}\n\n`)
    .join('')
}

/** One for each line that was said. Players drop a cue that does not end after its start. */
export function cuesOf({ segments, mediaStart = 0 }: TranscriptContentForExport): Cue[] {
  const sinceMediaStart = (time = 0) => Math.max(0, time - mediaStart * SECOND)
  const spoken = segments
    .filter(({ text }) => text.trim())
    .map((segment) => ({ ...segment, start: sinceMediaStart(segment.start), end: sinceMediaStart(segment.end) }))
  return spoken.map((segment, index) => {
    const { start, end, text } = segment
    const next = spoken[index + 1]?.start ?? Infinity
    const guessedEnd = Math.min(next > start ? next : Infinity, start + LONGEST_GUESSED_CUE)
    const line = printableLine(text).replaceAll('-->', '→')
    const name = nameOf(segment)
    return { start, end: end > start ? end : guessedEnd, text: name ? `${name}: ${line}` : line }
  })
}

/** "00:00:04,500" */
export function cueTime(time: Milliseconds, decimalMark = ','): string {
  const whole = Math.round(time)
  return `${longClock(Math.floor(whole / SECOND))}${decimalMark}${String(whole % SECOND).padStart(3, '0')}`
}

/** The words of Markdown for a file that shows every character as it is. */
export function stripMarkdown(markdown: string): string {
  return markdown
    .replace(/^#{1,6}[ \t]+/gm, '')
    .replace(/\*\*(?=\S)([^*]+)(?<=\S)\*\*/g, '$1')
    .replace(/(?<![\p{L}\p{N}_])__(?=\S)([^_]+)(?<=\S)__(?![\p{L}\p{N}_])/gu, '$1')
    .replace(/(?<![\w*])\*(?=\S)([^*]+)(?<=\S)\*(?![\w*])/g, '$1')
    .replace(/(?<![\p{L}\p{N}_])_(?=\S)([^_]+)(?<=\S)_(?![\p{L}\p{N}_])/gu, '$1')
    .replace(/^(?:[-*+]|\d+\.)[ \t]+/gm, '')
    .replace(/```[\s\S]*?```/g, '')
    .replace(/`([^`]*)`/g, '$1')
    .replace(/!?\[([^\]]*)\]\([^)]*\)/g, '$1')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}

function buildText({ title, facts, sections }: ExportDocument): string {
  const writeTurn = ({ speaker, time, text }: TimedTurn) => {
    const lead = time === null ? speaker : `${speaker} (${longClock(time)})`
    return lead ? `${lead}: ${text}` : text
  }
  return joinBlocks([
    joinLines(title, facts),
    ...sections.flatMap((section) => [
      section.heading,
      ...('turns' in section ? section.turns.map(writeTurn) : [stripMarkdown(section.markdown)]),
    ]),
  ])
}

function buildMarkdown({ title, facts, sections }: ExportDocument): string {
  const writeTurn = ({ speaker, time, text }: TimedTurn) => [
    speaker && `**${escapeMarkdown(speaker)}**${time === null ? '' : ` (${longClock(time)})`}`,
    escapeMarkdown(text),
  ]
  return joinBlocks([
    `# ${escapeMarkdown(title)}`,
    facts,
    ...sections.flatMap((section) => [
      `## ${section.heading}`,
      ...('turns' in section ? section.turns.flatMap(writeTurn) : [withLowerHeadings(section.markdown)]),
    ]),
  ])
}

/** The headings inside a section stand below the section's own. */
function withLowerHeadings(markdown: string): string {
  const levels = [...markdown.matchAll(/^(#{1,6})[ \t]/gm)].map(([, marks = '']) => marks.length)
  const lower = Math.max(0, 3 - Math.min(...levels))
  return markdown.replace(/^#{1,6}(?=[ \t])/gm, (marks) => '#'.repeat(Math.min(6, marks.length + lower)))
}

/** What was said is no Markdown, even where it looks like it. */
function escapeMarkdown(text: string): string {
  return text
    .replace(/[\\`*<[\]]|&(?=#?\w+;)|(?<![\p{L}\p{N}])_|_(?![\p{L}\p{N}])/gu, '\\$&')
    .replace(/^[-+>#|~=]/, '\\$&')
    .replace(/^(\d+)(?=[.)]\s)/, '$1\\')
}

function joinLines(...lines: string[]): string {
  return lines.filter(Boolean).join('\n')
}

function joinBlocks(blocks: string[]): string {
  return `${blocks.filter(Boolean).join('\n\n')}\n`
}
