import { fetchWithAuthRaw } from '@renderer/lib/cloud/client'
import { apiPath } from '@renderer/lib/cloud/path'
import type { GlossaryOutcome, ReplaceTextRequest } from '@shared/cloud/corrections'
import { isNonEmptyText, isRecord } from '@shared/json'

export interface Replacement {
  replacements: number
  summaryReplacements: number
  glossary: GlossaryOutcome | null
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
  { occurrence, summary }: { occurrence?: number; summary?: boolean } = {},
): Promise<Replacement> {
  const request: ReplaceTextRequest = { find, replace, addToDictionary, occurrence, summary: summary || undefined }
  const reply = await fetchWithAuthRaw(apiPath`/transcripts/${transcriptId}/text/replace`, {
    method: 'POST',
    body: JSON.stringify(request),
  })
  if (reply.status === 409 && occurrence !== undefined) throw new OccurrenceGoneError()
  if (!reply.ok) throw new Error(`find_replace_http_${reply.status}`)
  const body: unknown = await reply.json().catch(() => null)
  if (!isRecord(body) || !body.success || !body.transcriptId || typeof body.replacements !== 'number') {
    throw new Error('find_replace_bad_response')
  }
  return {
    replacements: body.replacements,
    summaryReplacements: typeof body.summaryReplacements === 'number' ? body.summaryReplacements : 0,
    glossary: parseGlossaryOutcome(body.glossary),
  }
}

export function parseGlossaryOutcome(value: unknown): GlossaryOutcome | null {
  if (!isRecord(value) || !isNonEmptyText(value.term)) return null
  if (value.action !== 'suggested' && value.action !== 'added') return null
  const corrections = typeof value.corrections === 'number' ? value.corrections : 0
  return { action: value.action, term: value.term, corrections }
}
