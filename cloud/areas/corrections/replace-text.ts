/*
 * Replaces words in a transcript and, when asked, in its summary, and can put the old lines back.
 * `replaceText` returns the lines it changed, and the caller sends them to `restoreText` for an
 * undo, so nothing is kept here for that purpose. A replacement that changed something is also
 * recorded in the `corrections` table, from which `learn` decides whether the dictionary gains a
 * term. An undo deletes that record again.
 */
import { getOwnTranscript, setSegments, setSummary } from '@cloud/areas/transcripts/transcripts'
import { addTerm, isNewTerm } from '@cloud/areas/vocabulary/vocabulary'
import { notFound, Refusal } from '@cloud/http/refusal'
import type { Store } from '@cloud/store/store'
import type {
  GlossaryOutcome,
  ReplaceTextReply,
  ReplaceTextRequest,
  RestoreTextRequest,
} from '@shared/cloud/corrections'
import type { TranscriptDetail } from '@shared/cloud/transcripts'
import { LEARNED } from '@shared/cloud/vocabulary'
import { replaceInLines, restoreLines } from '@shared/recordings/replace-words'
import { cleanTerm, termKey } from '@shared/text/vocabulary-terms'

/** The same correction in so many transcripts teaches the dictionary a term. */
const TRANSCRIPTS_TO_LEARN = 3

export function replaceText(
  store: Store,
  userId: string,
  transcriptId: string,
  request: ReplaceTextRequest,
): ReplaceTextReply {
  return store.transaction(() => {
    const transcript = getOwnTranscript(store, userId, transcriptId)
    if (!transcript) throw notFound('Transcript')
    const { find, replace, occurrence } = request

    const { lines, replacements, replaced } = replaceInLines(transcript.segments, request)
    // Compared with undefined because 0 is a valid occurrence. Finding nothing is a conflict only
    // when one certain match was meant; a general replacement that finds nothing succeeds with a
    // count of 0.
    if (occurrence !== undefined && replacements === 0) {
      throw new Refusal(409, 'OCCURRENCE_GONE', 'These words have changed meanwhile')
    }
    if (replacements > 0) setSegments(store, transcriptId, lines)

    // `occurrence` and `matches` are left out, since they count positions in the transcript and
    // would pick the wrong place in the summary. Unless the summary was asked for, an empty list
    // goes in and the counts stay 0.
    const summary = replaceInLines(request.summary ? summaryLines(transcript) : [], { find, replace })
    if (summary.replacements > 0) setSummaryLines(store, transcriptId, summary.lines)
    const hasReplaced = replacements + summary.replacements > 0
    const glossary = hasReplaced ? learn(store, userId, transcriptId, request) : null
    return {
      success: true,
      transcriptId,
      replacements,
      summaryReplacements: summary.replacements,
      glossary,
      replaced: { lines: replaced, summary: summary.replaced },
    }
  })
}

/** Undoes a correction, which then counts no longer for the dictionary. Returns how many lines it restored. */
export function restoreText(store: Store, userId: string, transcriptId: string, request: RestoreTextRequest): number {
  return store.transaction(() => {
    const transcript = getOwnTranscript(store, userId, transcriptId)
    if (!transcript) throw notFound('Transcript')
    const text = restoreLines(transcript.segments, request.lines)
    if (text.restored > 0) setSegments(store, transcriptId, text.lines)
    const summary = restoreLines(summaryLines(transcript), request.summary)
    if (summary.restored > 0) setSummaryLines(store, transcriptId, summary.lines)
    // `heard` and `meant` must be normalized just as `learn` does it, or the row is not found and
    // the correction keeps counting.
    store.run(
      'DELETE FROM corrections WHERE user_id = ? AND transcript_id = ? AND heard = ? AND meant = ?',
      userId,
      transcriptId,
      termKey(request.find),
      cleanTerm(request.replace),
    )
    return text.restored + summary.restored
  })
}

function summaryLines({ oneLinerSummary, summaryMarkdown }: TranscriptDetail): { text: string }[] {
  // The order is fixed: index 0 is the one-liner, 1 the markdown. An undo refers to these indexes,
  // and `setSummaryLines` reads them back by position. An absent part becomes an empty string, and
  // is stored as null again.
  return [{ text: oneLinerSummary ?? '' }, { text: summaryMarkdown ?? '' }]
}

function setSummaryLines(store: Store, transcriptId: string, [oneLiner, markdown]: { text: string }[]): void {
  setSummary(store, transcriptId, { oneLiner: oneLiner?.text || null, markdown: markdown?.text || null })
}

function learn(
  store: Store,
  userId: string,
  transcriptId: string,
  { find, replace, addToDictionary }: ReplaceTextRequest,
): GlossaryOutcome | null {
  const term = cleanTerm(replace)
  // Replacing words with nothing leaves no term to learn.
  if (!term) return null
  const correction = { userId, heard: termKey(find), meant: term }
  store.run(
    'INSERT OR IGNORE INTO corrections (user_id, transcript_id, heard, meant) VALUES (:userId, :transcriptId, :heard, :meant)',
    { ...correction, transcriptId },
  )
  // Counts the row from just above too, so the first transcript reports 1.
  const { corrections } = store.one<{ corrections: number }>(
    'SELECT count(*) AS corrections FROM corrections WHERE user_id = :userId AND heard = :heard AND meant = :meant',
    correction,
  )
  if (addToDictionary) {
    return addTerm(store, userId, term, null) ? { action: 'added', term, corrections } : null
  }
  if (!isNewTerm(store, userId, term)) return null
  // At a count of 1 or 2 `addTerm` is not called and the term is merely suggested. From 3 on it is
  // added as learned, and remains a suggestion if `addTerm` declines.
  const isLearned = corrections >= TRANSCRIPTS_TO_LEARN && addTerm(store, userId, term, LEARNED)
  return { action: isLearned ? 'added' : 'suggested', term, corrections }
}
