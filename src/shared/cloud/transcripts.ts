import { type Milliseconds, toMilliseconds } from '../time/durations'
import { clipSpans, type TimeSpan } from '../time/spans'
import type { CollectionLabel } from './collections'
import type { MediaStatus } from './sessions'

export type TranscriptStatus = 'completed' | 'transcribing' | 'pending' | 'failed'

/** How much of a recording is in the cloud. `private` and `synced` are the older words for `local` and `text`. */
export type SyncScope = 'local' | 'text' | 'audio' | 'everything' | 'private' | 'synced'

export interface TranscriptRecipient {
  id: string
  email: string
  status: string
}

/** A row of the list of recordings. Times are ISO text, `duration` is in seconds. */
export interface TranscriptListItem {
  id: string
  mediaId: string
  sessionId: string
  fileName: string
  createdAt: string
  updatedAt: string
  fileCreatedAt: string
  duration: number
  /** What a trim in the account has left of it. */
  keptDuration?: number
  status: TranscriptStatus
  language: string | null
  translatedTo: string | null
  sourceType: string
  /** `offline` when a computer of the person's transcribed it. */
  processingMode: 'cloud' | 'offline'
  syncScope: SyncScope
  projects: CollectionLabel[]
  projectId: string | null
  isShared: boolean
  isLinkShared: boolean
  sharedByName: string | null
  recipients: TranscriptRecipient[]
  recipientCount: number
  oneLinerSummary: string | null
  /** In a list, only its beginning, and only for a recording without a one-liner. */
  summaryMarkdown: string | null
  suggestedTranscriptName: string | null
  speakerNames: string[]
  attendeeNames: string[]
  speakerCount: number
  screenshotCount: number
  hasActiveChat: boolean
  hasNotes: boolean
  hasScreenshots: boolean
  topicLabels: string[]
  tags: string[]
  sentiment: string | null
  originalUrl: string | null
  originalFileType: string | null
}

export interface CloudTranscriptWord {
  text: string
  start: Milliseconds
  end: Milliseconds
  speaker?: string | null
  /** Who was heard, on a line that the person gave to somebody else. */
  originalSpeaker?: string | null
  confidence?: number
}

export interface CloudTranscriptSegment {
  start: Milliseconds
  end: Milliseconds
  text: string
  /** The voice that the recognizer heard. Who is shown as the speaker: `effectiveSegmentSpeaker`. */
  speaker?: string | null
  /** A speaker that the person gave to this line: a typed name, and the label of the voice if it is one. */
  speakerOverride?: string
  speakerOverrideLabel?: string
  /** Set once a detail has been read: who was heard, on a line that the person gave to `speaker`. */
  originalSpeaker?: string | null
  words?: CloudTranscriptWord[]
}

export interface TranscriptSpeaker {
  id: string
  /** What the segments call this voice. */
  label: string
  displayName: string | null
}

export interface ActionItem {
  key: string
  action: string
  owner: string | null
  due: string | null
  done: boolean
  priority?: string | null
  /** What a person has changed. A new summary that names the item again leaves it as it is. */
  typed?: TypedField[]
}

export const TYPED_FIELDS = ['owner', 'due'] as const

export type TypedField = (typeof TYPED_FIELDS)[number]

/** The times of a chapter may be seconds or milliseconds; `readChapters` decides. */
export interface CloudChapter {
  start: number
  end: number
  headline: string
  gist?: string
  /** It has lost words to a trim, and may tell of them. Only the owner reads it. */
  isUncut?: boolean
}

export interface CloudScreenshot {
  id: string
  /** In seconds from the start of the recording. */
  timestamp: number
  width: number
  height: number
  url: string
  presignedUrl: string | null
  capturedAt: string
  /** As it came with the screenshot: its id on the computer that sent it. */
  idempotencyKey?: string | null
}

/** Tells the screenshots of a recording apart, and a cropped one from the whole one. */
export function screenshotKeyOf({ timestamp, width, height }: Pick<CloudScreenshot, 'timestamp' | 'width' | 'height'>) {
  return `${toMilliseconds(timestamp)} ${width}x${height}`
}

/** `POST /screenshot/media/:id` */
export interface NewCloudScreenshot extends Pick<CloudScreenshot, 'timestamp' | 'width' | 'height'> {
  /** A data URL. */
  imageData: string
  /** The same key in the same recording gives the same screenshot. */
  idempotencyKey?: string
}

/** In seconds of the whole recording. */
export interface TranscriptTrim {
  startSec: number
  endSec: number
  durationSec: number
  trimmedAt: string
}

/** The parts of `spans` that a trim has left. */
export function insideTrim<Item extends TimeSpan>(spans: Item[], trim: TranscriptTrim | null | undefined): Item[] {
  return trim ? clipSpans(spans, { start: trim.startSec, end: trim.endSec }) : spans
}

export interface TopicTag {
  label: string
  tooltip: string
  importance: string
  mentions: number | null
}

export interface TranscriptDetail extends TranscriptListItem {
  fullText: string
  segments: CloudTranscriptSegment[]
  words: CloudTranscriptWord[]
  speakers: TranscriptSpeaker[]
  actionItems: ActionItem[]
  mediaStatus: MediaStatus | null
  /** The recognizer that the service wrote it with. */
  speechModel?: string | null
  originalText: string | null
  translatedSegments?: CloudTranscriptSegment[] | null
  summarySkipped?: boolean
  speakersPending?: boolean
  isOwner: boolean
  /** Somebody else's recording, which was shared with the person. */
  isSharedRecipient?: boolean
  /** Written by a model. While there are any, `chapters` is not read. */
  chaptersLlm?: CloudChapter[]
  chapters?: CloudChapter[]
  screenshots?: CloudScreenshot[]
  topicTags?: TopicTag[]
  /** The section as the model wrote it, with its heading. */
  sentimentMarkdown?: string | null
  /** Absent where the service does not trim; null for a whole recording. */
  trim?: TranscriptTrim | null
  /** Which of the two transcripts of an improved recording this is. */
  versions?: { showing: TranscriptVersion; other: TranscriptVersion } | null
  /** Of a screen recording whose video is still on its way. */
  videoLegState?: string | null
  qualityCheck?: { retranscribe?: RetranscribeRun | null } | null
  /** What the cloud's model has read and written for this recording so far. */
  llmUsage?: LlmUsage | null
}

export interface LlmUsage {
  model: string
  inputTokens: number
  outputTokens: number
}

export type TranscriptVersion = 'original' | 'latest'

/** `POST /media/:id/transcript-version` with `{ to }` */
export interface TranscriptVersionReply {
  success: true
  mediaId: string
  /** The one that is shown from now on. */
  transcriptId: string
  showing: TranscriptVersion
}

/** `GET /media/:id/improve-accuracy`: what another transcription would take. */
export interface ImproveAccuracyQuote {
  minutes: number
}

export interface RetranscribeRun {
  purpose?: string
  status: 'requested' | 'transcribed' | 'completed' | 'failed'
  requestedAt: string
}

export function isUnderWay(run: Pick<RetranscribeRun, 'status'> | null | undefined): boolean {
  return run?.status === 'requested' || run?.status === 'transcribed'
}

export const TRANSCRIPTS_PAGE_SIZE = 200

/**
 * `GET /transcripts?cursor&limit`, newest first, at most 1,000 a page. Read on until `nextCursor` is null. With `?id` it
 * has that recording alone, or nothing when it is in the Trash or unknown. `?company=example.com` leaves those to which
 * somebody from there was invited.
 */
export interface TranscriptsPage {
  transcripts: TranscriptListItem[]
  nextCursor: string | null
  /** Of the whole list. Send that of the first page as `?version` to learn whether it is worth reading again. */
  version?: string
  /** The list is still that of the version sent, and is left out. */
  isUnchanged?: true
}

/** `GET /transcripts/:id` */
export interface TranscriptReply {
  transcript: TranscriptDetail
}

/** `PATCH /transcripts/:id/action-items/:key` takes one of the two. */
export interface ActionItemDone {
  done: boolean
}

export const ACTION_ITEM_FIELD_MAX = 200

export interface ActionItemEdit {
  owner: string
  due: string
}

export interface TickedActionItem extends ActionItemDone {
  success: true
  transcriptId: string
  key: string
  openActionItemCount: number
}

export interface EditedActionItem extends ActionItemEdit {
  success: true
  key: string
}
