import { getOwnTranscript, setSegments, setSummary } from '@cloud/areas/transcripts/transcripts'
import { addTerm, isNewTerm } from '@cloud/areas/vocabulary/vocabulary'
import { notFound, Refusal } from '@cloud/http/refusal'
import type { Store } from '@cloud/store/store'
import type { GlossaryOutcome, ReplaceTextReply, ReplaceTextRequest } from '@shared/cloud/corrections'
import { LEARNED } from '@shared/cloud/vocabulary'
import { replaceInLine, replaceInLines } from '@shared/recordings/replace-words'
import { findRanges } from '@shared/text/transcript-find'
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

    const { lines, replacements } = replaceInLines(transcript.segments, request)
    if (occurrence !== undefined && replacements === 0) {
      throw new Refusal(409, 'OCCURRENCE_GONE', 'These words have changed meanwhile')
    }
    if (replacements > 0) setSegments(store, transcriptId, lines)

    let summaryReplacements = 0
    const replaceIn = (text: string | null) => {
      const ranges = findRanges(text ?? '', find)
      summaryReplacements += ranges.length
      return text && replaceInLine({ text }, ranges, replace).text
    }
    if (request.summary) {
      const { oneLinerSummary, summaryMarkdown } = transcript
      setSummary(store, transcriptId, { oneLiner: replaceIn(oneLinerSummary), markdown: replaceIn(summaryMarkdown) })
    }
    const hasReplaced = replacements + summaryReplacements > 0
    const glossary = hasReplaced ? learn(store, userId, transcriptId, request) : null
    return { success: true, transcriptId, replacements, summaryReplacements, glossary }
  })
}

function learn(
  store: Store,
  userId: string,
  transcriptId: string,
  { find, replace, addToDictionary }: ReplaceTextRequest,
): GlossaryOutcome | null {
  const term = cleanTerm(replace)
  if (!term) return null
  const correction = { userId, heard: termKey(find), meant: term }
  store.run(
    'INSERT OR IGNORE INTO corrections (user_id, transcript_id, heard, meant) VALUES (:userId, :transcriptId, :heard, :meant)',
    { ...correction, transcriptId },
  )
  const { corrections } = store.one<{ corrections: number }>(
    'SELECT count(*) AS corrections FROM corrections WHERE user_id = :userId AND heard = :heard AND meant = :meant',
    correction,
  )
  if (addToDictionary) {
    return addTerm(store, userId, term, null) ? { action: 'added', term, corrections } : null
  }
  if (!isNewTerm(store, userId, term)) return null
  const isLearned = corrections >= TRANSCRIPTS_TO_LEARN && addTerm(store, userId, term, LEARNED)
  return { action: isLearned ? 'added' : 'suggested', term, corrections }
}
