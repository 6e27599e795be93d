import type { TranscriptDetail } from '../../cloud/transcripts'
import { readHeadingLine } from '../../notes/headings'
import { headingKeyOf } from '../notes-headings'

interface NoteFields {
  body: string
  suggestedTitle: string | null
  oneLiner: string | null
}

type SummaryFields = Pick<TranscriptDetail, 'summaryMarkdown' | 'suggestedTranscriptName' | 'oneLinerSummary'>

const FIELD_BY_HEADING = { suggestedName: 'suggestedTitle', oneLinerSummary: 'oneLiner' } as const

/** Takes the title and the recap out of notes that a model wrote from the transcript alone. */
export function splitNoteFields(notes: string | null | undefined): NoteFields {
  const fields: NoteFields = { body: notes ?? '', suggestedTitle: null, oneLiner: null }
  if (!notes?.trim()) return fields
  const kept: string[] = []
  let field: (typeof FIELD_BY_HEADING)[keyof typeof FIELD_BY_HEADING] | null = null

  for (const line of notes.split('\n')) {
    const heading = readHeadingLine(line)
    if (heading) {
      const key = headingKeyOf(heading.heading)
      field = key === 'suggestedName' || key === 'oneLinerSummary' ? FIELD_BY_HEADING[key] : null
    }
    if (!field) kept.push(line)
    else if (!heading) fields[field] ??= fieldValue(line) || null
  }
  const body = kept
    .join('\n')
    .replace(/^(?:[^\S\n]*\n)+/, '')
    .replace(/\n{3,}/g, '\n\n')
  return { ...fields, body }
}

/** A summary that still holds its title and recap gives them to the detail's own fields. */
export function withNoteFields<Detail extends SummaryFields>(detail: Detail): Detail {
  const { body, suggestedTitle, oneLiner } = splitNoteFields(detail.summaryMarkdown)
  if (!body.trim() || !(suggestedTitle || oneLiner)) return detail
  return {
    ...detail,
    summaryMarkdown: body,
    suggestedTranscriptName: detail.suggestedTranscriptName ?? suggestedTitle,
    oneLinerSummary: detail.oneLinerSummary ?? oneLiner,
  }
}

/** What stands on a line beside its marks, label and quotes. Empty for a rule. */
function fieldValue(line: string): string {
  const text = line.trim()
  if (/^(?:-{3,}|\*{3,}|_{3,})$/.test(text)) return ''
  return text
    .replace(/^[-*+]\s+/, '')
    .replace(/^\*\*[^*]{1,40}(?:[:：]\*\*|\*\*\s*[:：])\s*/, '')
    .replace(/^(?:name|title|one[- ]?liner|summary)\s*[:：]\s+/i, '')
    .replaceAll('**', '')
    .trim()
    .replace(/^["“”'](.*)["“”']$/, '$1')
    .trim()
}
