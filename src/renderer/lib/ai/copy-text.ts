/** A message as plain text, for places that know no Markdown. */
import type { Citation } from '@shared/cloud/ai-chat'
import { clockText } from '@shared/time/clock'
import { SECOND } from '@shared/time/durations'
import { findReferencesSection, stripInlineCitations, stripReferencesSection } from './answers'

type CopyMode = 'clean' | 'markdown' | 'citations'

type CopiedCitation = Pick<Citation, 'refNumber' | 'transcriptTitle' | 'startMs'>

const CITED_MS = 30 * SECOND
/**
 * Fits `4:10` and `1:02:05`. The inner groups do not capture, so the clock is one group in both
 * patterns below.
 */
const CLOCK = String.raw`(\d{1,2}(?::\d{2}){1,2})`
const BRACKETED_ENTRY = new RegExp(String.raw`(\d+)\.\s*\[Transcript:\s*"(.*?)"(?:\s+at\s+${CLOCK})?\]`, 'i')
/**
 * The groups are number, title and clock, as in `BRACKETED_ENTRY`, so one destructuring serves
 * both. `2. Kickoff at 4:10` gives 2, `Kickoff` and `4:10`.
 */
const TEXT_ENTRY = new RegExp(String.raw`(\d+)\.\s*(.*?)(?:(?:\s+at)?\s+${CLOCK})?\s*$`, 'i')

/**
 * `citations` matters only in the mode of that name, where a non-empty list wins over the
 * references written in the text. The written section is removed either way and built anew, so it
 * does not appear twice.
 */
export function getTextForCopyMode(text: string, mode: CopyMode, citations: readonly CopiedCitation[] = []): string {
  if (mode === 'markdown') return stripInlineCitations(text)
  if (mode === 'clean') return convertTablesToCSV(stripMarkdown(stripInlineCitations(text)))
  const cited = citations.length > 0 ? citations : extractCitationsFromContent(text)
  return stripReferencesSection(text).trim() + formatCitationsForCopy(cited)
}

export function convertTablesToCSV(text: string): string {
  return text
    .split('\n')
    .flatMap((line) => {
      const row = line.trim()
      if (!/^\|.*\|$/.test(row)) return line
      // The bars at both ends leave an empty piece each, which `slice` drops: `| a | 1,5 |`
      // becomes `a, "1,5"`.
      const cells = row
        .split('|')
        .slice(1, -1)
        .map((cell) => cell.trim())
      // The row of dashes under a table's head vanishes, since `flatMap` drops an empty array.
      if (cells.every((cell) => /^[-:]+$/.test(cell))) return []
      return cells.map((cell) => (cell.includes(',') ? `"${cell}"` : cell)).join(', ')
    })
    .join('\n')
}

/**
 * The order counts. Double stars go before single ones and fences before single backticks, or the
 * shorter rule would eat part of the longer mark. List items and headings gain line breaks that a
 * later rule caps at one blank line. The word checks around underscores leave `snake_case_name`
 * whole.
 */
export function stripMarkdown(text: string): string {
  return text
    .replace(/^[^\S\n]*(?:[*-]|\d+\.)[^\S\n]+(.+)$/gm, '$1\n')
    .replace(/^#{1,6}[^\S\n]+(.+)$/gm, '$1\n\n')
    .replace(/\*\*([^*]+)\*\*/g, '$1')
    .replace(/(?<!\w)\*(?=\S)([^*\n]+)(?<=\S)\*(?!\w)/g, '$1')
    .replace(/(?<!\w)__([^_]+)__(?!\w)/g, '$1')
    .replace(/(?<!\w)_([^_\n]+)_(?!\w)/g, '$1')
    .replace(/```\w*\n?([\s\S]*?)```/g, (_fence, code: string) => code.trim())
    .replace(/`([^`]+)`/g, '$1')
    .replace(/\[([^\]]+)\]\([^)]*\)/g, '$1')
    .replace(/^>\s+/gm, '')
    .replace(/^-{3,}$/gm, '')
    .replace(/[ \t]{2,}/g, ' ')
    .replace(/\n{3,}/g, '\n\n')
    .replace(/[ \t]+$/gm, '')
    .trim()
}

function extractCitationsFromContent(text: string): Citation[] {
  const { body = '' } = findReferencesSection(text) ?? {}
  return body.split('\n').flatMap((line) => {
    // The bracketed form is tried first because `TEXT_ENTRY` would fit such a line too and take
    // the whole bracket for the title.
    const [, number, title = '', clock] = BRACKETED_ENTRY.exec(line) ?? TEXT_ENTRY.exec(line) ?? []
    if (!number || !title.trim()) return []
    // `1:02:05` runs 1, then 62, then 3725 seconds. An entry without a clock starts at 0.
    const startMs = (clock ?? '0').split(':').reduce((total, part) => total * 60 + Number(part), 0) * SECOND
    return {
      transcriptId: '',
      transcriptTitle: title.trim(),
      startMs,
      endMs: startMs + CITED_MS,
      refNumber: Number(number),
    }
  })
}

function formatCitationsForCopy(citations: readonly CopiedCitation[]): string {
  if (citations.length === 0) return ''
  const entries = [...citations]
    .sort((a, b) => (a.refNumber ?? 0) - (b.refNumber ?? 0))
    .map(({ refNumber, transcriptTitle, startMs }) => {
      // A start of 0 also stands for an unknown time, so none is written.
      const at = startMs > 0 ? ` at ${clockText(startMs / SECOND)}` : ''
      return `- ${refNumber}. [Transcript: "${transcriptTitle}"${at}]`
    })
  return ['', '### References', '', ...entries].join('\n')
}
