/** The preview's lines as the transcript of a meeting has them. */
import type { DeviceLiveSegment } from '@shared/recordings/live-segment'
import { toMilliseconds } from '@shared/time/durations'

export function previewTurns(segments: readonly DeviceLiveSegment[]) {
  return segments.map(({ text, start, end, isFormatted, turnOrder, turnId, lineId, speaker }) => ({
    text,
    startMs: toMilliseconds(start),
    endMs: toMilliseconds(end),
    isFinal: isFormatted,
    turnOrder,
    turnId,
    lineId,
    ...(speaker && { speaker }),
  }))
}

interface LiveNames {
  liveSpeakerNames?: Readonly<Record<string, string>>
  liveYouLabel?: string | null
  liveYouLabels?: readonly string[]
}

/** A name that the person typed comes before the one that the voice brought. `you` is the word for the person here. */
export function previewSpeakerNames(
  { liveSpeakerNames, liveYouLabel, liveYouLabels = [] }: LiveNames,
  typed: Readonly<Record<string, string>>,
  you: string,
): Record<string, string> {
  const own = liveYouLabel ? [liveYouLabel, ...liveYouLabels] : liveYouLabels
  const names: Record<string, string> = Object.fromEntries(own.map((label) => [label, you]))
  for (const [label, name] of Object.entries(liveSpeakerNames ?? {})) names[label] = name
  for (const label of Object.keys(names)) names[label] = typed[label] || names[label] || ''
  return names
}
