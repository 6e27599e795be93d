/** The stored request of a job: the members `toggles` and `options`, or only the list of toggles. */
import type { ToggleRequest } from '@bridge/namespaces/transcript'
import { toggleRequest } from '@bridge/schemas/transcript'
import type { PostProcessingRow } from '@main/database/local/post-processing-queue'
import { isRecord, parseJson, textsOf } from '@shared/json'

/** Empty when the JSON can't be read. */
export function readToggles(togglesJson: string): string[] {
  const stored = parseJson(togglesJson)
  return textsOf(isRecord(stored) ? stored.toggles : stored)
}

/** Null for a toggle that this version does not know: to leave it out would pass for having applied it. */
export function readToggleRequest(
  job: Pick<PostProcessingRow, 'transcript_id' | 'toggles_json' | 'source_text' | 'target_language'>,
): ToggleRequest | null {
  const stored = parseJson(job.toggles_json)
  const options = isRecord(stored) && isRecord(stored.options) ? stored.options : {}
  const request = toggleRequest.safeParse({
    transcriptId: job.transcript_id,
    toggles: readToggles(job.toggles_json),
    options: { targetLanguage: job.target_language, ...options, transcriptText: job.source_text },
  })
  return request.success ? request.data : null
}
