import type { ResolvedTranscriptId } from '@bridge/namespaces/transcript'
import { copiesOf } from '@shared/recordings/copies'
import { localIdOf } from '@shared/recordings/ids'

/** The id under which the recording is found today, when that is another than the one the page was opened with. */
export function deriveTranscriptRedirect(id: string, resolved: ResolvedTranscriptId): string | null {
  const { kind, transcriptId, stagingId } = resolved
  if (kind === 'unknown') return null
  if (transcriptId) return transcriptId === id ? null : transcriptId
  return kind === 'staging' && stagingId && copiesOf({ id }).onlyHere !== stagingId ? localIdOf(stagingId) : null
}
