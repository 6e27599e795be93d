/*
 * Changes the speaker of lines in the cached recording at once and saves the same change, either
 * through the desktop queue or with a request to the cloud. The lines are identified by their
 * places in the detail the caller saw, while the new value is built from what the cache holds now.
 * The request therefore carries the start and text of the first and last line as a check. Failures
 * end in a notification and are not thrown to the caller.
 */
import { sendJson } from '@renderer/lib/cloud/client'
import { confirmed } from '@renderer/lib/cloud/confirmed'
import { apiPath } from '@renderer/lib/cloud/path'
import { desktop } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { refreshEverywhere } from '@renderer/lib/library/refresh-everywhere'
import { notify } from '@renderer/lib/notify'
import { writeOptimistically } from '@renderer/lib/optimistic'
import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import type { LineSpeakerChange } from '@shared/cloud/speakers'
import type { CloudTranscriptSegment, TranscriptDetail } from '@shared/cloud/transcripts'
import { AppError, errorCode } from '@shared/errors'
import { withoutSpeakerOverride } from '@shared/speakers/segment-speakers'
import { type SegmentSpeakerChange, segmentSpeakerTargets } from '@shared/speakers/speaker-change'
import { SECOND } from '@shared/time/durations'
import { saveChange } from './moved'
import type { OpenRecording } from './open-recording'
import { speakerNameWords } from './words'

/**
 * The check is left out because it is worked out here from the recording.
 */
export type LinesToChange = Omit<LineSpeakerChange, 'check'>

/**
 * Codes that have a message of their own; other failures get the general one.
 */
const FAILURES = {
  LINES_CHANGED: 'readerLinesChanged',
  SPEAKERS_PENDING: 'v2ReaderSpeakersStillAdding',
} as const

/** Gives lines, as the recording shows them, to another speaker or back to the one that was heard. Tells a failure. */
export async function changeLineSpeaker(
  recording: Pick<OpenRecording, 'id' | 'onlyHere' | 'detail'>,
  lines: LinesToChange,
): Promise<void> {
  const queryKey = queryKeys.transcript(recording.id)
  const readSegments = () => queryClient.getQueryData<TranscriptDetail>(queryKey)?.segments ?? []
  // Not of what was read since: these numbers may stand for other lines there.
  const { segments } = recording.detail
  // Places outside the list end the call silently, before anything is cancelled, shown or
  // refreshed.
  const [first, last] = [segments[lines.from], segments[lines.through]]
  if (!first || !last) return
  const request: LineSpeakerChange = { ...lines, check: { first: asRead(first), last: asRead(last) } }
  // A read that is still on its way would bring the older speaker back.
  void queryClient.cancelQueries({ queryKey })
  // The error for a moved label is thrown inside the `try`, so it is told and followed by a
  // refresh like a failed save.
  try {
    if (isSomebodyElse(lines.change, segments, readSegments())) {
      throw new AppError('LINES_CHANGED', 'The speakers of this recording were found again')
    }
    await writeOptimistically({
      read: readSegments,
      // Without a cached detail the updater returns undefined, and the cache stays as it is.
      show: (segments) =>
        queryClient.setQueryData(queryKey, (detail?: TranscriptDetail) => detail && { ...detail, segments }),
      value: withSpeakerChanged(readSegments(), lines),
      // Both ways send the same request and differ only in the id they go by.
      save: () =>
        saveChange<unknown>(
          recording,
          (clientStagingId) => desktop.offline.queue.setSegmentSpeaker({ clientStagingId, ...request }),
          async (id) =>
            confirmed(await sendJson('POST', apiPath`/transcripts/${id}/segments/speaker`, request), { success: true }),
        ),
    })
  } catch (error) {
    console.error('[Speakers] lines not changed:', error)
    const text = FAILURES[errorCode(error) as keyof typeof FAILURES] ?? 'txDetailSpeakerSaveFailed'
    notify('error', getT(speakerNameWords).t(text))
  } finally {
    // Runs after success and failure alike, so the optimistic lines give way to what was stored.
    refreshEverywhere([queryKey, queryKeys.transcripts])
  }
}

/** Whether the label that was picked has gone to another voice since: the lines may read the same all the while. */
function isSomebodyElse(
  change: SegmentSpeakerChange,
  seen: readonly CloudTranscriptSegment[],
  now: readonly CloudTranscriptSegment[],
): boolean {
  // Only a picked label can have moved to another voice; a typed name or a revert points to none.
  if (change.kind !== 'speaker') return false
  return now.some(({ speaker }, index) => seen[index]?.speaker === change.label && speaker !== change.label)
}

function withSpeakerChanged(
  segments: readonly CloudTranscriptSegment[],
  { from, through, change, laterSameSpeaker }: LinesToChange,
): CloudTranscriptSegment[] {
  // Targets are places in the whole list, so lines outside `from` to `through` can be among them.
  // The others keep their identity.
  const targets = new Set(segmentSpeakerTargets(segments, from, through, laterSameSpeaker))
  return segments.map((segment, index) => (targets.has(index) ? changed(segment, change) : segment))
}

function changed(segment: CloudTranscriptSegment, change: SegmentSpeakerChange): CloudTranscriptSegment {
  // The default fills in only when no original is there yet: a line heard as A, given to B and
  // then to C, still goes back to A.
  const { originalSpeaker = segment.speaker ?? null, ...rest } = withoutSpeakerOverride(segment)
  const speaker = change.kind === 'revert' ? originalSpeaker : change.kind === 'speaker' ? change.label : change.name
  // Words carry a speaker too and must follow their line.
  const words = segment.words?.map((word) => ({ ...word, speaker }))
  // A revert leaves out `originalSpeaker`, so the line no longer counts as changed. Only a typed
  // name sets the override.
  return {
    ...rest,
    speaker,
    words,
    ...(change.kind !== 'revert' && { originalSpeaker }),
    ...(change.kind === 'name' && { speakerOverride: change.name }),
  }
}

function asRead({ start, text }: CloudTranscriptSegment) {
  // Segments count in milliseconds and the check in seconds: 12500 is sent as 12.5.
  return { start: start / SECOND, text }
}
