import type { CloudTranscriptSegment } from '@shared/cloud/transcripts'
import { speakerLabelText } from '@shared/speakers/labels'
import { MINUTE, SECOND, type Seconds } from '@shared/time/durations'

export interface TalkFigures {
  averageSegment: Seconds
  /** From 0 to 1. Null where the recognizer did not say how sure it was. */
  confidence: number | null
  changesPerMinute: number
  /** In the order in which they first speak. `ratio` is of all the time in which somebody is known to speak. */
  speakers: { label: string; ratio: number; count: number }[]
}

export function measureTalk(segments: readonly CloudTranscriptSegment[], duration: Seconds): TalkFigures {
  const spoken = segments.filter(({ speaker }) => speakerLabelText(speaker))
  const labels = [...new Set(spoken.map(({ speaker }) => speaker ?? ''))]
  const total = lengthOf(spoken)
  const sureness = segments.flatMap(({ words = [] }) => words.flatMap(({ confidence }) => confidence ?? []))
  const changes = spoken.filter(({ speaker }, index) => index > 0 && speaker !== spoken[index - 1]?.speaker).length
  return {
    averageSegment: segments.length > 0 ? lengthOf(segments) / segments.length / SECOND : 0,
    confidence: sureness.length > 0 ? sureness.reduce((sum, value) => sum + value, 0) / sureness.length : null,
    changesPerMinute: duration > 0 ? (changes * MINUTE) / (duration * SECOND) : 0,
    speakers: labels.map((label) => {
      const lines = spoken.filter(({ speaker }) => speaker === label)
      return { label, ratio: total > 0 ? lengthOf(lines) / total : 0, count: lines.length }
    }),
  }
}

function lengthOf(segments: readonly CloudTranscriptSegment[]): number {
  return segments.reduce((sum, { start, end }) => sum + Math.max(0, end - start), 0)
}
