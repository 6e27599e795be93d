import { parseTexts } from '@cloud/store/stored-json'
import type { CollectionLabel } from '@shared/cloud/collections'
import type { MediaStatus } from '@shared/cloud/sessions'
import {
  insideTrim,
  type RetranscribeRun,
  type SyncScope,
  type TranscriptDetail,
  type TranscriptListItem,
  type TranscriptRecipient,
  type TranscriptStatus,
  type TranscriptTrim,
  type TranscriptVersion,
} from '@shared/cloud/transcripts'
import { nameSpeakersInList, nameSpeakersInText, namesInWriting } from '@shared/speakers/names'
import { namesOfWhoSpeaks } from '@shared/speakers/segment-speakers'
import { cutText, losesWords } from './cut-text'
import { parseActionItems, parseChapters, parseSegments, parseSpeakers, parseTopicTags } from './stored-content'

export interface TranscriptRow {
  id: string
  session_id: string
  media_id: string
  name: string
  source_type: string
  duration_sec: number | null
  kept_sec: number | null
  status: TranscriptStatus
  language: string | null
  processing_mode: TranscriptListItem['processingMode']
  sync_scope: SyncScope
  one_liner: string | null
  summary_markdown: string | null
  /** Not 0 for one from before a trim that cut off words. */
  has_uncut_summary: number
  suggested_name: string | null
  speakers_json: string
  typed_names_json: string
  attendees_json: string
  topics_json: string
  collections_json: string
  has_notes: number
  screenshot_count: number
  created_at: string
  updated_at: string
  user_id: string
  owner_name: string
  is_link_shared: number
  recipients_json: string
}

export interface ContentRow {
  segments_json: string
  action_items_json: string
  sentiment_markdown: string | null
  topic_tags_json: string
  chapters_json: string
  llm_model: string | null
  llm_input_tokens: number
  llm_output_tokens: number
  media_status: MediaStatus
  /** Of the picture that belongs to the sound. */
  video_status: MediaStatus | null
  speech_model: string | null
  run_status: RetranscribeRun['status'] | null
  run_purpose: string | null
  requested_at: string | null
  showing: TranscriptVersion | null
  has_other_text: number
  /** Of a trimmed recording. */
  start_sec: number | null
  end_sec: number | null
  whole_sec: number | null
  trimmed_at: string | null
}

const SHORT_SUMMARY_LENGTH = 300

/** What the service cannot do to a recording, so none has it. An area that learns one takes its fields from here. */
const WITHOUT_EXTRAS = {
  hasActiveChat: false,
  translatedTo: null,
  tags: [],
  sentiment: null,
  originalUrl: null,
  originalFileType: null,
} satisfies Partial<TranscriptListItem>

/** What a model wrote of the words. */
const WITHOUT_ANALYSIS = {
  one_liner: null,
  summary_markdown: null,
  suggested_name: null,
  topics_json: '[]',
  action_items_json: '[]',
  sentiment_markdown: null,
  topic_tags_json: '[]',
} satisfies Partial<TranscriptRow & ContentRow>

/** The owner keeps the summary of what was cut off, so that the trim can be undone. */
function readableRow<Row extends TranscriptRow>(row: Row, readerId: string | null): Row {
  return row.has_uncut_summary && row.user_id !== readerId ? { ...row, ...WITHOUT_ANALYSIS } : row
}

/** `readerId` is who asks: with whom else a recording is shared, and how it is filed, is its owner's business. */
export function listItemOf(stored: TranscriptRow, readerId: string | null): TranscriptListItem {
  const row = readableRow(stored, readerId)
  const isOwner = row.user_id === readerId
  const speakers = parseSpeakers(row.speakers_json)
  const names = namesInWriting(speakers)
  // A trim may have cut off the lines that have them.
  const typedNames = isOwner ? parseTexts(row.typed_names_json) : []
  const projects: CollectionLabel[] = isOwner ? JSON.parse(row.collections_json) : []
  const recipients: TranscriptRecipient[] = isOwner ? JSON.parse(row.recipients_json) : []
  return {
    id: row.id,
    mediaId: row.media_id,
    sessionId: row.session_id,
    fileName: row.name,
    createdAt: row.created_at,
    updatedAt: row.updated_at,
    fileCreatedAt: row.created_at,
    duration: row.duration_sec ?? 0,
    keptDuration: row.kept_sec ?? undefined,
    status: row.status,
    language: row.language,
    sourceType: row.source_type,
    processingMode: row.processing_mode,
    syncScope: row.sync_scope,
    projects,
    projectId: projects[0]?.id ?? null,
    oneLinerSummary: nameSpeakersInText(row.one_liner, names),
    // A row shows one line of it. In a long list, whole summaries would be most of the reply.
    summaryMarkdown: row.one_liner ? null : nameSpeakersInText(firstLinesOf(row.summary_markdown), names),
    suggestedTranscriptName: row.suggested_name,
    speakerNames: withTypedNames(speakers, typedNames),
    speakerCount: speakers.length,
    attendeeNames: parseTexts(row.attendees_json),
    topicLabels: parseTexts(row.topics_json),
    hasNotes: row.has_notes === 1,
    screenshotCount: row.screenshot_count,
    hasScreenshots: row.screenshot_count > 0,
    isShared: !isOwner,
    sharedByName: isOwner ? null : row.owner_name,
    isLinkShared: isOwner && row.is_link_shared === 1,
    recipients,
    recipientCount: recipients.length,
    ...WITHOUT_EXTRAS,
  }
}

function withTypedNames(speakers: TranscriptDetail['speakers'], typedNames: string[]): string[] {
  return [...new Set([...speakers.flatMap(({ displayName }) => displayName ?? []), ...typedNames])]
}

function firstLinesOf(markdown: string | null): string | null {
  if (!markdown || markdown.length <= SHORT_SUMMARY_LENGTH) return markdown
  return markdown.slice(0, SHORT_SUMMARY_LENGTH).replace(/\s+\S*$/, '')
}

export function detailOf(stored: TranscriptRow & ContentRow, readerId: string | null): TranscriptDetail {
  const row = readableRow(stored, readerId)
  const listItem = listItemOf(row, readerId)
  const trim = trimOf(row)
  const whole = parseSegments(row.segments_json)
  const cut = trim && cutText(whole, trim)
  const segments = cut ? cut.kept : whole
  const chapters = parseChapters(row.chapters_json)
    .map((chapter) => (trim && cut && losesWords(chapter, cut, trim) ? { ...chapter, isUncut: true } : chapter))
    .filter(({ isUncut }) => !(listItem.isShared && isUncut))
  const speakers = parseSpeakers(row.speakers_json)
  return {
    ...listItem,
    speakerNames: withTypedNames(speakers, namesOfWhoSpeaks(segments, {})),
    // As they are stored: corrections are written back, and names may still change.
    oneLinerSummary: row.one_liner,
    summaryMarkdown: row.summary_markdown,
    fullText: segments.map(({ text }) => text).join(' '),
    segments,
    words: segments.flatMap(({ words }) => words ?? []),
    speakers,
    actionItems: parseActionItems(row.action_items_json),
    sentimentMarkdown: row.sentiment_markdown,
    topicTags: parseTopicTags(row.topic_tags_json),
    chaptersLlm: insideTrim(chapters, trim),
    trim,
    mediaStatus: row.media_status,
    videoLegState: row.video_status,
    speechModel: row.speech_model,
    llmUsage: row.llm_model
      ? { model: row.llm_model, inputTokens: row.llm_input_tokens, outputTokens: row.llm_output_tokens }
      : null,
    // The service writes a summary only together with a meeting's notes, when it is asked for those.
    summarySkipped: row.summary_markdown === null,
    originalText: null,
    versions: row.has_other_text ? versionsOf(row.showing) : null,
    qualityCheck: row.run_status && {
      retranscribe: {
        status: row.run_status,
        requestedAt: row.requested_at ?? row.created_at,
        ...(row.run_purpose && { purpose: row.run_purpose }),
      },
    },
    isOwner: !listItem.isShared,
    isSharedRecipient: listItem.isShared,
  }
}

/** For whoever reads what a model wrote without the list of the speakers beside it. */
export function withNamedSpeakers(transcript: TranscriptDetail): TranscriptDetail {
  const names = namesInWriting(transcript.speakers)
  return {
    ...transcript,
    oneLinerSummary: nameSpeakersInText(transcript.oneLinerSummary, names),
    summaryMarkdown: nameSpeakersInText(transcript.summaryMarkdown, names),
    actionItems: nameSpeakersInList(transcript.actionItems, names),
  }
}

/** The same for items that were read with the `speakers_json` of their recordings. */
export function nameSpeakersInItems<Item extends object>(rows: (Item & { speakers_json: string })[]): Item[] {
  return rows.flatMap(({ speakers_json, ...item }) =>
    nameSpeakersInList([item as unknown as Item], namesInWriting(parseSpeakers(speakers_json))),
  )
}

function trimOf({ start_sec, end_sec, whole_sec, trimmed_at }: ContentRow): TranscriptTrim | null {
  if (start_sec === null || end_sec === null) return null
  return { startSec: start_sec, endSec: end_sec, durationSec: whole_sec ?? 0, trimmedAt: trimmed_at ?? '' }
}

function versionsOf(showing: TranscriptVersion | null): TranscriptDetail['versions'] {
  return showing === 'latest' ? { showing, other: 'original' } : { showing: 'original', other: 'latest' }
}
