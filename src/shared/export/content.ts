/** What an export is made of, wherever the recording is kept. */
import type { ActionItem, CloudTranscriptSegment, TranscriptDetail } from '../cloud/transcripts'
import { isRecord } from '../json'
import { readChapters } from '../recordings/chapters'
import { sourceGroupOf, startOfRecording } from '../recordings/source'
import { bareSpeakerLabel, speakerLabelText } from '../speakers/labels'
import {
  nameSpeakersInList,
  nameSpeakersInText,
  namesInWriting,
  namesOfSpeakers,
  type SpeakerNames,
  speakerNameFor,
} from '../speakers/names'
import { effectiveSegmentSpeaker, typedSegmentSpeakerName } from '../speakers/segment-speakers'
import { withNoteFields } from '../summary/shown/note-fields'
import { splitSummary } from '../summary/shown/split-summary'
import type { Milliseconds, Seconds } from '../time/durations'
import { ENGLISH, type Wording } from './wording'

/**
 * Times here are in milliseconds, whereas chapters and the length of the recording count in
 * seconds.
 */
export interface ExportSegment {
  start: Milliseconds
  end?: Milliseconds
  text: string
  /** The name to print. */
  speaker?: string | null
}

export interface ExportChapter {
  start: Seconds
  title: string
  gist?: string
}

/** Texts are Markdown, except for titles, names and what was said. */
export interface TranscriptContentForExport {
  title: string
  /** ISO text. */
  date?: string | null
  /**
   * For content from `exportContentOf`, only what a trim has left.
   */
  duration?: Seconds
  /** Of a trimmed recording whose times still count from its old start: where its sound and picture now begin. */
  mediaStart?: Seconds
  /** Of what was said. */
  language?: string | null
  segments: ExportSegment[]
  fullText?: string
  summary?: string | null
  topics?: readonly (string | { label: string })[]
  sentiment?: string | null
  chapters?: ExportChapter[]
  /**
   * A Markdown list, as `actionItemsArrayToMarkdown` writes it. It is absent when there are no
   * tasks.
   */
  actions?: string
  notes?: string
  recap?: string | null
  intro?: string
  /**
   * `exportContentOf` takes these out of the summary, which still goes along whole in `summary`.
   */
  decisions?: string[]
  /** Only of a recording in the cloud. */
  link?: string
  wording?: Wording
}

/**
 * Turns a stored transcript into the content that the formats are written from, with speakers'
 * names put in wherever they are known.
 */
export function exportContentOf(
  stored: TranscriptDetail,
  title: string,
  wording: Wording = ENGLISH,
): TranscriptContentForExport {
  const detail = withNoteFields(stored)
  // Two sets of names: `names` gives the speaker to print beside a segment, `written` replaces
  // speakers mentioned inside running text, chapters and tasks.
  const names = namesOfSpeakers(detail.speakers)
  const written = namesInWriting(detail.speakers)
  const actionItems = detail.actionItems.map((item) => withNamedSpeakers(item, written))
  // Topic tags win over topic labels, which are used only when there are no tags. The decisions
  // are split from a summary that already has its names, so both call a speaker the same.
  return {
    title,
    date: startOf(detail),
    duration: keptLength(detail),
    mediaStart: detail.trim?.startSec,
    language: detail.language,
    segments: detail.segments.map((segment) => ({
      start: segment.start,
      end: segment.end,
      text: segment.text,
      speaker: speakerToPrint(segment, names, wording),
    })),
    fullText: detail.fullText,
    summary: nameSpeakersInText(detail.summaryMarkdown, written),
    topics: detail.topicTags?.length ? detail.topicTags : detail.topicLabels,
    sentiment: nameSpeakersInText(detail.sentimentMarkdown, written),
    chapters: nameSpeakersInList(readChapters(detail, detail.duration), written),
    actions: actionItemsArrayToMarkdown(actionItems),
    recap: nameSpeakersInText(detail.oneLinerSummary, written),
    decisions: splitSummary(nameSpeakersInText(detail.summaryMarkdown, written)).decisions,
    wording,
  }
}

/** Of what a trim has left. */
export function keptLength({ duration, trim }: Pick<TranscriptDetail, 'duration' | 'trim'>): Seconds {
  // A trim from 30 to 90 seconds leaves 60, however long the recording was.
  return trim ? trim.endSec - trim.startSec : duration
}

/**
 * Works with the whole length, not with `keptLength`, since a trim does not change when the
 * recording began.
 */
function startOf({ createdAt, duration, sourceType }: TranscriptDetail): string {
  const savedAt = new Date(createdAt)
  // `toISOString` throws on an invalid date. A text that cannot be read as one is passed on as it
  // stands.
  if (Number.isNaN(savedAt.getTime())) return createdAt
  return startOfRecording(savedAt, duration, sourceGroupOf(sourceType)).toISOString()
}

/** Writes `- **Owner**: action | Due: date`. */
export function actionItemsArrayToMarkdown(items: unknown): string | undefined {
  // Takes `unknown`, so anything but a list gives `undefined`, and entries that are not objects
  // are skipped.
  if (!Array.isArray(items)) return undefined
  const lines = items.filter(isRecord).flatMap((item) => {
    // Whatever is missing or not a string becomes an empty string. The `&&` below then adds
    // nothing, where `undefined` would be printed as a word.
    const [action, owner, due] = [item.action, item.owner, item.due].map(trimmed)
    // An entry without an action is dropped. The action `Send notes` with the owner `Ana` and no
    // due date gives `- **Ana**: Send notes`.
    return action ? `- ${owner && `**${owner}**: `}${action}${due && ` | Due: ${due}`}` : []
  })
  // No lines means `undefined`, the same answer as for no list at all.
  return lines.join('\n') || undefined
}

/**
 * Takes plain strings and tags alike, and drops those that are blank after trimming.
 */
export function topicLabelsOf({ topics = [] }: Pick<TranscriptContentForExport, 'topics'>): string[] {
  return topics.map((topic) => trimmed(typeof topic === 'string' ? topic : topic.label)).filter(Boolean)
}

function speakerToPrint(segment: CloudTranscriptSegment, names: SpeakerNames, { words }: Wording): string | null {
  const label = effectiveSegmentSpeaker(segment)
  // A name typed for this one segment goes before the name that its speaker has in the whole
  // transcript.
  const name = typedSegmentSpeakerName(segment) ?? speakerNameFor(names, label)
  if (name) return name
  const text = speakerLabelText(label)
  const letters = bareSpeakerLabel(text ?? '')
  // Where the label can be shortened, the short form is put into the wording's own phrase for a
  // speaker. The replacement is a function because `replace` would give a `$` in a plain string a
  // special meaning.
  return text && letters !== text ? words.txDetailSpeakerLabel.replace('{label}', () => letters) : text
}

/** A model knows the speakers only by their letters. */
function withNamedSpeakers(item: ActionItem, names: SpeakerNames): ActionItem {
  // An owner who is not among the known speakers stays as written. The result is a copy, so the
  // stored item does not change.
  const owner = speakerNameFor(names, item.owner) ?? item.owner
  return { ...item, action: nameSpeakersInText(item.action, names), owner }
}

function trimmed(value: unknown): string {
  return typeof value === 'string' ? value.trim() : ''
}
