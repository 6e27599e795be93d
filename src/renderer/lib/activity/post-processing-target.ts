import type { ResolvedTranscriptId } from '@bridge/namespaces/transcript'
import { recordingHref } from '@renderer/lib/navigation/open-recording'
import { localIdOf } from '@shared/recordings/ids'

/** Where a post-processing job's recording is now: it may have synced since the job was queued. */
export function derivePostProcessingNavTarget(
  transcriptId: string | null,
  resolution?: ResolvedTranscriptId,
  tab?: 'original' | 'translated',
): string {
  if (!transcriptId) return '/transcripts'
  if (resolution?.kind === 'staging' && !resolution.transcriptId && resolution.stagingId) {
    return recordingHref(localIdOf(resolution.stagingId))
  }
  const id = (resolution?.kind !== 'unknown' && resolution?.transcriptId) || transcriptId
  return `/transcripts/${encodeURIComponent(id)}${tab ? `?tab=${tab}` : ''}`
}
