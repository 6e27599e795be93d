/** What an answer of the AI refers to, and the same text without its references. */
import type { Citation } from '@shared/cloud/ai-chat'
import { SECOND } from '@shared/time/durations'

export type CitedMoment = Pick<Citation, 'refNumber' | 'transcriptId' | 'transcriptTitle' | 'startMs'> & {
  quote?: string
}

/** "[1]", but not the text of a link, nor a reference to one. */
export const INLINE_CITATION = /\[(\d{1,3})\](?![(:[])/g

const ENTRY = /^\s*(?:[-*]\s*)?\d+\s*[.)]\s+\S/
const HEADING = /^\s*(?:#{1,6}\s+(.+?)|\*\*(.+?)\*\*)\s*:?\s*$/

/** One for each second of a recording, in the order of their numbers. */
export function citedMoments(citations: readonly Citation[] = []): CitedMoment[] {
  const moments = new Map<string, CitedMoment>()
  for (const [index, citation] of citations.entries()) {
    const { transcriptId, transcriptTitle, quoteSnippet: quote } = citation
    const startMs = Number.isFinite(citation.startMs) ? Math.max(0, citation.startMs) : 0
    const key = `${transcriptId || transcriptTitle} ${Math.floor(startMs / SECOND)}`
    const refNumber = citation.refNumber ?? index + 1
    if (!moments.has(key))
      moments.set(key, { refNumber, transcriptId, transcriptTitle, startMs, ...(quote && { quote }) })
  }
  return [...moments.values()].sort((a, b) => a.refNumber - b.refNumber)
}

export function stripInlineCitations(answer: string): string {
  return answer.replace(/[^\S\n]?\[\d{1,3}\](?![(:[])/g, '')
}

/** A heading "References", or any heading after which there are only numbered entries. */
export function findReferencesSection(answer: string): { start: number; body: string } | null {
  let start = 0
  for (const line of answer.split('\n')) {
    const [, heading, bold] = HEADING.exec(line) ?? []
    const body = answer.slice(start + line.length + 1)
    const entries = body.split('\n').filter((each) => each.trim())
    const isList = entries.length > 0 && entries.every((each) => ENTRY.test(each))
    if ((heading ?? bold) && (isList || /^references$/i.test(heading ?? bold ?? ''))) return { start, body }
    start += line.length + 1
  }
  return null
}

export function stripReferencesSection(answer: string): string {
  const section = findReferencesSection(answer)
  return section ? answer.slice(0, section.start).trimEnd() : answer
}
