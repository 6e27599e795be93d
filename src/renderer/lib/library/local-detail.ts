import { desktop } from '@renderer/lib/desktop'
import type { CloudTranscriptSegment, TranscriptDetail } from '@shared/cloud/transcripts'
import { AppError, errorCode } from '@shared/errors'
import { asStagingId } from '@shared/ids'
import { stagingIdOf } from '@shared/recordings/ids'
import type { TranscriptSegment, TranscriptWord } from '@shared/recordings/transcript'
import { toMilliseconds } from '@shared/time/durations'
import { blankLocalEntry, localSourceTypeForSurface, unnamedRecording } from './entries'

const LOCAL_NOT_FOUND = 'LOCAL_TRANSCRIPT_NOT_FOUND'

export function isLocalTranscriptNotFound(error: unknown): boolean {
  return errorCode(error) === LOCAL_NOT_FOUND
}

/** A recording on this computer, in the shape in which the cloud gives one. */
export async function loadLocalStagingAsTranscriptDetail(id: string): Promise<TranscriptDetail> {
  const stagingId = stagingIdOf(id) ?? asStagingId('')
  const local = await desktop.offline.queue.readStagingJson(stagingId)
  if (!local.ok) throw new AppError(local.code === 'NOT_FOUND' ? LOCAL_NOT_FOUND : local.code, local.error)

  const segments = local.segments.map(toCloudSegment)
  const labels = [...new Set(segments.flatMap(({ speaker }) => speaker ?? []))]
  return {
    ...blankLocalEntry(stagingId, local.createdAt, local.createdAt),
    id,
    sourceType: localSourceTypeForSurface(local.surface),
    fileName: local.title || local.suggestedName || local.sourceFilename || unnamedRecording(local.createdAt),
    suggestedTranscriptName: local.suggestedName,
    duration: local.durationSeconds ?? 0,
    language: local.language ?? null,
    translatedTo: local.translatedTo ?? null,
    isOwner: true,
    actionItems: local.actionItems,
    segments,
    translatedSegments: local.translatedSegments?.map(toCloudSegment),
    words: segments.flatMap(({ words = [] }) => words),
    fullText: local.text ?? segments.map(({ text }) => text).join(' '),
    originalText: local.originalText ?? null,
    speakers: labels.map((label) => ({ id: label, label, displayName: local.speakerNames?.[label] ?? null })),
    speakerCount: labels.length,
    speakersPending: local.speakersPending,
    mediaStatus: null,
  }
}

function toCloudSegment(segment: TranscriptSegment): CloudTranscriptSegment {
  const speaker = segment.speakerOverride ?? segment.speaker ?? null
  // A word follows its segment, unless its speaker was changed by hand.
  const speakerOf = (word: TranscriptWord) => (word.originalSpeaker !== undefined && word.speaker) || speaker
  const words = segment.words?.map((word) => ({ ...timed(word), speaker: speakerOf(word) }))
  return { ...timed(segment), speaker, words }
}

/** This computer counts in seconds, the cloud in milliseconds. */
function timed({ text, start, end }: TranscriptWord) {
  return { text, start: toMilliseconds(start), end: toMilliseconds(end) }
}
