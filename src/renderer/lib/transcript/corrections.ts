/*
 * Replaces words in a stored transcript, optionally also in its summary and the dictionary, and
 * can put the earlier words back. The reply to a replacement is checked field by field, because
 * callers act on its counts and may later need its `replaced` part for an undo. Failures are
 * thrown, with a class of their own for an occurrence that has gone.
 */
import { fetchWithAuthRaw, sendJson } from '@renderer/lib/cloud/client'
import { confirmed } from '@renderer/lib/cloud/confirmed'
import { apiPath } from '@renderer/lib/cloud/path'
import type {
  GlossaryOutcome,
  ReplaceTextReply,
  ReplaceTextRequest,
  RestoreTextReply,
  RestoreTextRequest,
} from '@shared/cloud/corrections'
import { isNonEmptyText, isRecord } from '@shared/json'
import type { ReplacedText } from '@shared/recordings/replace-words'

export interface Replacement {
  replacements: number
  summaryReplacements: number
  glossary: GlossaryOutcome | null
  /** Null from an older service, where it cannot be undone. */
  replaced: ReplacedText | null
}

/** The words that were to be replaced are no longer there, and nothing was changed. */
export class OccurrenceGoneError extends Error {
  override name = 'OccurrenceGoneError'
}

export async function replaceInTranscript(
  transcriptId: string,
  find: string,
  replace: string,
  addToDictionary = false,
  { summary, ...place }: { occurrence?: number; matches?: number; summary?: boolean } = {},
): Promise<Replacement> {
  // `place` holds the occurrence and matches, if given. A `summary` of false becomes undefined,
  // which `JSON.stringify` leaves out of the body.
  const request: ReplaceTextRequest = { find, replace, addToDictionary, ...place, summary: summary || undefined }
  // The raw response is needed here, since the status decides below which error is thrown.
  const reply = await fetchWithAuthRaw(apiPath`/transcripts/${transcriptId}/text/replace`, {
    method: 'POST',
    body: JSON.stringify(request),
  })
  // A conflict has this meaning only when one certain occurrence was asked for. Without one, a 409
  // ends as "find_replace_http_409".
  if (reply.status === 409 && place.occurrence !== undefined) throw new OccurrenceGoneError()
  if (!reply.ok) throw new Error(`find_replace_http_${reply.status}`)
  // A body that is no JSON becomes null, fails the check below and is reported as a bad response
  // rather than as a syntax error.
  const body: unknown = await reply.json().catch(() => null)
  if (!isRecord(body) || !body.success || !body.transcriptId || typeof body.replacements !== 'number') {
    throw new Error('find_replace_bad_response')
  }
  // The replacement has been made by now, so missing extras do not fail it: the summary count
  // falls back to 0, and the glossary and undo data to null.
  return {
    replacements: body.replacements,
    summaryReplacements: typeof body.summaryReplacements === 'number' ? body.summaryReplacements : 0,
    glossary: parseGlossaryOutcome(body.glossary),
    replaced: isRecord(body.replaced) ? (body as unknown as ReplaceTextReply).replaced : null,
  }
}

/** Undoes such a correction. Returns how many lines have their earlier words again. */
export async function restoreInTranscript(transcriptId: string, request: RestoreTextRequest): Promise<number> {
  const reply = await sendJson<RestoreTextReply>('POST', apiPath`/transcripts/${transcriptId}/text/restore`, request)
  return confirmed(reply, { success: true }).restored
}

function parseGlossaryOutcome(value: unknown): GlossaryOutcome | null {
  if (!isRecord(value) || !isNonEmptyText(value.term)) return null
  // An action that is not known here counts as no outcome, so callers have just these two to
  // handle.
  if (value.action !== 'suggested' && value.action !== 'added') return null
  const corrections = typeof value.corrections === 'number' ? value.corrections : 0
  return { action: value.action, term: value.term, corrections }
}
