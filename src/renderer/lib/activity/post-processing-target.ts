import type { PostProcessingStatusEvent } from '@bridge/namespaces/post-processing'
import type { ResolvedTranscriptId } from '@bridge/namespaces/transcript'
import { desktop } from '@renderer/lib/desktop'
import { recordingHref } from '@renderer/lib/navigation/open-recording'
import { localIdOf } from '@shared/recordings/ids'

/** A finished job leads to the text that it changed. Never rejects. */
export async function findPostProcessingTarget(
  { transcriptId, targetLanguage }: Pick<PostProcessingStatusEvent, 'transcriptId' | 'targetLanguage'>,
  isFinished: boolean,
): Promise<string> {
  const resolution = await desktop.transcript.resolveTranscriptId(transcriptId).catch(() => undefined)
  const tab = targetLanguage ? 'translated' : 'original'
  return derivePostProcessingNavTarget(transcriptId, resolution, isFinished ? tab : undefined)
}

/** Where a post-processing job's recording is now: it may have synced since the job was queued. */
function derivePostProcessingNavTarget(
  transcriptId: string | null,
  resolution?: ResolvedTranscriptId,
  tab?: 'original' | 'translated',
): string {
  if (!transcriptId) return '/transcripts'
  const query = tab ? `?tab=${tab}` : ''
  if (resolution?.kind === 'staging' && !resolution.transcriptId && resolution.stagingId) {
    return recordingHref(localIdOf(resolution.stagingId)) + query
  }
  const id = (resolution?.kind !== 'unknown' && resolution?.transcriptId) || transcriptId
  return `/transcripts/${encodeURIComponent(id)}${query}`
}
