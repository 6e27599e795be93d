/** The notes of a recording. The caller has checked whose it is. */
import { cutsOffWords } from '@cloud/areas/transcripts/cut-text'
import { getTrim, getWholeSegments } from '@cloud/areas/transcripts/transcripts'
import { Refusal } from '@cloud/http/refusal'
import type { Store } from '@cloud/store/store'
import { type ClaimedNotes, NOTES_CHANGED, type NotesChange, type TranscriptNotes } from '@shared/cloud/meetings'
import type { TranscriptDetail } from '@shared/cloud/transcripts'
import { withoutTrimmedMoments } from '@shared/notes/moments'
import { stripBase64ImagesForLLM } from '@shared/notes/pictures'

/** The `enhancedAt` of notes that a computer had written before it cut words off: they are older than any trim here. */
const BEFORE_IT_CAME = ''

export function getNotes(store: Store, transcriptId: string): TranscriptNotes | null {
  const sql = `
    SELECT content_markdown AS contentMarkdown, enhanced_content AS enhancedContent, enhanced_at AS enhancedAt,
           template_id AS templateId
    FROM transcript_notes WHERE transcript_id = ?`
  return store.get<TranscriptNotes>(sql, transcriptId) ?? null
}

/** As the reader of `transcript` may see them. Its owner has them whole, so that a trim can be undone. */
export function getReadableNotes(store: Store, { id, isOwner, trim }: TranscriptDetail): TranscriptNotes | null {
  const notes = getNotes(store, id)
  if (!notes || isOwner) return notes
  const { enhancedAt } = notes
  // A model may have written of any word that was there.
  const isOfCutWords =
    enhancedAt === BEFORE_IT_CAME ||
    (trim && (enhancedAt ?? '') <= trim.trimmedAt && cutsOffWords(getWholeSegments(store, id), trim))
  const enhancedContent = isOfCutWords ? null : notes.enhancedContent
  if (!trim) return { ...notes, enhancedContent }
  return {
    ...notes,
    contentMarkdown: withoutTrimmedMoments(notes.contentMarkdown, trim),
    enhancedContent: enhancedContent && withoutTrimmedMoments(enhancedContent, trim),
  }
}

export function saveNotes(store: Store, transcriptId: string, change: NotesChange): TranscriptNotes {
  const stored = getNotes(store, transcriptId)
  const replaced = change.enhancedContent === undefined ? stored?.contentMarkdown : stored?.enhancedContent
  if (change.replaces !== undefined && change.replaces !== stripBase64ImagesForLLM(replaced ?? '')) {
    throw new Refusal(409, NOTES_CHANGED, 'The notes have changed meanwhile.')
  }
  // An edit keeps the time of the writing: that tells of which words the text is.
  const isFirst = (stored?.enhancedAt ?? null) === null
  const isWritten = change.enhancedContent !== undefined && (change.trimmedAt !== undefined || isFirst)
  const notes = {
    contentMarkdown: change.contentMarkdown ?? stored?.contentMarkdown ?? '',
    enhancedContent: change.enhancedContent ?? stored?.enhancedContent ?? null,
    enhancedAt: isWritten ? timeOfWriting(store, transcriptId, change) : (stored?.enhancedAt ?? null),
    templateId: change.templateId === undefined ? (stored?.templateId ?? null) : change.templateId,
  }
  store.run(
    `INSERT INTO transcript_notes (transcript_id, content_markdown, enhanced_content, enhanced_at, template_id)
     VALUES (:transcriptId, :contentMarkdown, :enhancedContent, :enhancedAt, :templateId)
     ON CONFLICT DO UPDATE SET content_markdown = :contentMarkdown, enhanced_content = :enhancedContent,
                               enhanced_at = :enhancedAt, template_id = :templateId`,
    { ...notes, transcriptId },
  )
  return notes
}

/** Notes of other words than a trim has left count as older than it. */
function timeOfWriting(store: Store, transcriptId: string, { trimmedAt = null, isUncut }: NotesChange): string {
  if (isUncut) return BEFORE_IT_CAME
  const trim = getTrim(store, transcriptId)
  return trim && trim.trimmedAt !== trimmedAt ? trim.trimmedAt : store.timeIn(0)
}

export function saveClaimedNotes(store: Store, transcriptId: string, { claimedRangeIds, ...change }: ClaimedNotes) {
  return store.transaction(() => {
    const notes = saveNotes(store, transcriptId, change)
    const claims = JSON.stringify(claimedRangeIds)
    store.run('UPDATE transcript_notes SET claimed_ranges_json = ? WHERE transcript_id = ?', claims, transcriptId)
    return notes
  })
}
