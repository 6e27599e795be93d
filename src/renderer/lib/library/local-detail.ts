import type { LocalRecordingDetail } from '@bridge/namespaces/offline/queue'
import { desktop } from '@renderer/lib/desktop'
import { describePendingWords } from '@renderer/lib/transcript/untranscribed-stretch'
import type { CloudTranscriptSegment, TranscriptDetail, TranscriptSpeaker } from '@shared/cloud/transcripts'
import { AppError, errorCode } from '@shared/errors'
import { asStagingId, type StagingId } from '@shared/ids'
import { nameFromFile } from '@shared/recordings/file-name'
import { stagingIdOf } from '@shared/recordings/ids'
import type {
  Chapter,
  StagingTranscript,
  TranscriptCheck,
  TranscriptSegment,
  TranscriptWord,
} from '@shared/recordings/transcript'
import { UNKNOWN_SPEAKER } from '@shared/speakers/labels'
import { speakerNameFor } from '@shared/speakers/names'
import {
  effectiveSegmentSpeaker,
  hasSpeakerOverride,
  typedSegmentSpeakerName,
  withoutSpeakerOverride,
} from '@shared/speakers/segment-speakers'
import { toMilliseconds } from '@shared/time/durations'
import { blankLocalEntry, localSourceTypeForSurface, unnamedRecording } from './entries'

export interface RecordingDetail extends TranscriptDetail {
  /** As of a row of the library: what is here of it, also when its text is in the account. */
  clientStagingId?: StagingId | null
  /** Only of a recording on this computer. */
  local?: {
    stagingId: StagingId
    chapters: Chapter[]
    isEnriching: boolean
    transcriptCheck: TranscriptCheck | null
    summaryFailure?: string | null
  } & Pick<StagingTranscript, 'trimmedFrom' | 'trimmedTail' | 'wordsCutAt'>
}

const LOCAL_NOT_FOUND = 'LOCAL_TRANSCRIPT_NOT_FOUND'

export function isLocalTranscriptNotFound(error: unknown): boolean {
  return errorCode(error) === LOCAL_NOT_FOUND
}

/** A recording on this computer, in the shape in which the cloud gives one. */
export async function loadLocalStagingAsTranscriptDetail(id: string): Promise<RecordingDetail> {
  const stagingId = stagingIdOf(id) ?? asStagingId('')
  const local = await desktop.offline.queue.readStagingJson(stagingId)
  if (!local.ok) throw new AppError(local.code === 'NOT_FOUND' ? LOCAL_NOT_FOUND : local.code, local.error)

  const segments = (isBeingChecked(local) ? local.segments.map(withPendingWords) : local.segments).map(toCloudSegment)
  const speakers = listSpeakers(local)
  return {
    ...blankLocalEntry(stagingId, local.createdAt, local.createdAt),
    id,
    sourceType: localSourceTypeForSurface(local.surface),
    fileName: local.title || nameFromFile(local.sourceFilename) || unnamedRecording(local.createdAt),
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
    speakers,
    speakerCount: speakers.length,
    speakersPending: local.speakersPending,
    mediaStatus: null,
    oneLinerSummary: local.oneLinerSummary,
    summaryMarkdown: local.summaryMarkdown,
    sentimentMarkdown: local.sentimentMarkdown,
    topicLabels: local.topicLabels,
    attendeeNames: local.attendees ?? [],
    local: {
      stagingId,
      chapters: local.chapters,
      isEnriching: local.isEnriching,
      transcriptCheck: local.transcriptCheck ?? null,
      summaryFailure: local.summaryFailure,
      trimmedFrom: local.trimmedFrom,
      trimmedTail: local.trimmedTail,
      wordsCutAt: local.wordsCutAt,
    },
  }
}

/** The check of its words comes before the speakers, and takes a moment to begin. */
function isBeingChecked({ isEnriching, speakersPending, transcriptCheck }: LocalRecordingDetail): boolean {
  return isEnriching && Boolean(speakersPending || transcriptCheck)
}

function withPendingWords(segment: TranscriptSegment): TranscriptSegment {
  return { ...segment, text: describePendingWords(segment.text, false) ?? segment.text }
}

/** In the order in which they first speak. A name typed for single lines is a speaker of its own. */
function listSpeakers({ segments, speakerNames }: StagingTranscript): TranscriptSpeaker[] {
  const speakers = new Map<string, TranscriptSpeaker>()
  for (const segment of segments) {
    const label = labelOf(segment)
    const displayName = typedSegmentSpeakerName(segment) ?? speakerNameFor(speakerNames, label) ?? null
    if (label) speakers.set(label, { id: label, label, displayName })
  }
  return [...speakers.values()]
}

function labelOf(segment: TranscriptSegment): string | null {
  const label = effectiveSegmentSpeaker(segment)
  return label && label !== UNKNOWN_SPEAKER ? label : null
}

/** With its effective speaker. */
export function toCloudSegment(segment: TranscriptSegment): CloudTranscriptSegment {
  const speaker = labelOf(segment)
  // A word follows its segment, unless its speaker was changed by hand.
  const speakerOf = (word: TranscriptWord) => (word.originalSpeaker !== undefined && word.speaker) || speaker
  const words = segment.words?.map((word) => ({ ...timed(word), speaker: speakerOf(word) }))
  const changed = hasSpeakerOverride(segment) && { originalSpeaker: labelOf(withoutSpeakerOverride(segment)) }
  // So that the initials JD are not taken for a label.
  const typed = typedSegmentSpeakerName(segment)
  return { ...timed(segment), speaker, words, ...changed, ...(typed && { speakerOverride: typed }) }
}

/** This computer counts in seconds, the cloud in milliseconds. */
function timed({ text, start, end }: TranscriptWord) {
  return { text, start: toMilliseconds(start), end: toMilliseconds(end) }
}
