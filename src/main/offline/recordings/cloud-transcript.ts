/** The transcript of a recording in the cloud, in the form in which this computer keeps one. */
import { isNonEmptyText, isRecord } from '@shared/json'
import type { TranscriptSegment } from '@shared/recordings/transcript'
import { isPlaceholderName, speakerNameKey } from '@shared/speakers/labels'
import type { SpeakerNames } from '@shared/speakers/names'
import { SECOND, type Seconds } from '@shared/time/durations'
import { roundToMillisecond, type TimeSpan } from '@shared/time/spans'
import { segmentMsPerUnit, spokenLength } from '@shared/time/transcript-units'

/**
 * Times come in whatever unit the cloud used. One factor, worked out over all the lines, turns
 * both lines and words into seconds, so they stay aligned. A list that is no array gives no lines.
 */
export function cloudSegmentsToLocal(segments: unknown, durationSec: Seconds): TranscriptSegment[] {
  const lines = Array.isArray(segments) ? segments.flatMap(toLine) : []
  const spoken = lines.flatMap(({ words }) => words ?? [])
  const secondsPerUnit = segmentMsPerUnit(lines, spokenLength(spoken, durationSec)) / SECOND
  const inSeconds = ({ start, end }: TimeSpan): TimeSpan => ({
    start: roundToMillisecond(start * secondsPerUnit),
    end: roundToMillisecond(end * secondsPerUnit),
  })
  // The converted times are spread last, so that they replace the raw ones. Lines that start
  // together are ordered by their end; words keep the order they came in.
  return lines
    .map(({ words, ...line }) => ({
      ...line,
      ...inSeconds(line),
      ...(words && { words: words.map((word) => ({ ...word, ...inSeconds(word) })) }),
    }))
    .sort((a, b) => a.start - b.start || a.end - b.end)
}

/** A name that the cloud gives a label wins over one that was carried over. Labels that nobody speaks under get none. */
export function mergeCloudSpeakerNames(
  cloudSpeakers: unknown,
  carried: SpeakerNames,
  segments: TranscriptSegment[],
): SpeakerNames {
  // Lines without a speaker add no key, so a label that comes down to an empty key gets no name.
  const spoken = new Set(segments.map(({ speaker }) => speakerNameKey(speaker)).filter(Boolean))
  const names: SpeakerNames = {}
  const give = (label: string, name: string) => {
    const key = speakerNameKey(label)
    if (spoken.has(key) && name.trim()) names[key] = name.trim()
  }
  // The carried names go in first, since a later name under the same key overwrites an earlier
  // one.
  for (const [label, name] of Object.entries(carried)) give(label, name)
  for (const speaker of Array.isArray(cloudSpeakers) ? cloudSpeakers : []) {
    if (!isRecord(speaker)) continue
    // The fallback applies only when `displayName` is undefined; a null one leaves the speaker
    // without a cloud name.
    const { label, displayName = speaker.display_name } = speaker
    if (isNonEmptyText(label) && isNonEmptyText(displayName) && !isPlaceholderName(displayName, label)) {
      give(label, displayName)
    }
  }
  return names
}

/**
 * Also reads the words of a line, by calling itself. Anything without text or finite times is
 * dropped.
 */
function toLine(segment: unknown): TranscriptSegment[] {
  if (!isRecord(segment)) return []
  // `Number(null)` is 0, which would put a line without a time at the start; NaN gets it dropped
  // instead.
  const [start, end] = [Number(segment.start ?? Number.NaN), Number(segment.end ?? Number.NaN)]
  const text = textOf(segment.text)
  if (!Number.isFinite(start) || !Number.isFinite(end) || !text) return []
  // Speaker 0 becomes the text "0", which is truthy and so survives the spread below.
  const speaker = typeof segment.speaker === 'number' ? String(segment.speaker) : textOf(segment.speaker)
  const speakerOverride = textOf(segment.speakerOverride)
  const speakerOverrideLabel = textOf(segment.speakerOverrideLabel)
  const words = Array.isArray(segment.words) ? segment.words.flatMap(toLine) : []
  // An end before the start is raised to it: 5 to 3 becomes 5 to 5.
  return [
    {
      start,
      end: Math.max(start, end),
      text,
      ...(speaker && { speaker }),
      ...(speakerOverride && { speakerOverride }),
      ...(speakerOverrideLabel && { speakerOverrideLabel }),
      ...(words.length > 0 && { words }),
    },
  ]
}

function textOf(value: unknown): string {
  return typeof value === 'string' ? value.trim() : ''
}
