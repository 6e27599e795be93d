/** Which speaker a line shows, given its label, a change made by hand, and the transcript's names. */
import { speakerLabelText } from './labels'
import { type SpeakerNames, speakerNameFor } from './names'

export interface SegmentSpeaker {
  /** What the engine found. A change by hand never touches it, so that it can be undone. */
  speaker?: string | null
  /** The name of the speaker who was picked for this line, or a name typed for it alone. */
  speakerOverride?: string | null
  /** The label of the speaker who was picked. */
  speakerOverrideLabel?: string | null
}

export function effectiveSegmentSpeaker(segment: SegmentSpeaker): string | undefined {
  return pickedLabel(segment) ?? typedSegmentSpeakerName(segment) ?? textOf(segment.speaker)
}

export function typedSegmentSpeakerName(segment: SegmentSpeaker): string | null {
  if (pickedLabel(segment) !== undefined) return null
  return textOf(segment.speakerOverride)?.trim() || null
}

export function hasSpeakerOverride(segment: SegmentSpeaker): boolean {
  return pickedLabel(segment) !== undefined || typedSegmentSpeakerName(segment) !== null
}

/** The typed name, else the name of the label, else "Speaker A". Null when the line has no speaker. */
export function speakerDisplayName(segment: SegmentSpeaker, names?: SpeakerNames): string | null {
  const label = effectiveSegmentSpeaker(segment)
  return typedSegmentSpeakerName(segment) ?? speakerNameFor(names, label) ?? speakerLabelText(label)
}

/** In the order in which they first speak. Who has no name is left out. */
export function namesOfWhoSpeaks(segments: readonly SegmentSpeaker[], names: SpeakerNames): string[] {
  const nameOf = (segment: SegmentSpeaker) =>
    typedSegmentSpeakerName(segment) ?? speakerNameFor(names, effectiveSegmentSpeaker(segment))
  return [...new Set(segments.flatMap((segment) => nameOf(segment) ?? []))]
}

export function withoutSpeakerOverride<Segment extends SegmentSpeaker>(segment: Segment): Segment {
  const copy = { ...segment }
  delete copy.speakerOverride
  delete copy.speakerOverrideLabel
  return copy
}

/** Folds the change into `speaker`. A typed name keeps `speakerOverride`, so that it is never taken for a label. */
export function segmentWithParagraphSpeaker<Segment extends SegmentSpeaker>(segment: Segment): Segment {
  if (!hasSpeakerOverride(segment)) return segment
  const folded = { ...withoutSpeakerOverride(segment), speaker: effectiveSegmentSpeaker(segment) }
  return typedSegmentSpeakerName(segment) ? { ...folded, speakerOverride: segment.speakerOverride } : folded
}

function pickedLabel({ speakerOverrideLabel }: SegmentSpeaker): string | undefined {
  const label = textOf(speakerOverrideLabel)
  return label?.trim() ? label : undefined
}

/** Lines come from files and from the cloud, where a field can hold anything. */
function textOf(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined
}
