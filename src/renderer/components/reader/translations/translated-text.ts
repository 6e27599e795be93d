/** What there is to read of a translation, in the form of a transcript. */
import type { LocalTranslation } from '@bridge/namespaces/transcript'
import { getTurnTranslation } from '@renderer/lib/transcript/translation-requests'
import type { CloudTranscriptSegment, TranscriptDetail } from '@shared/cloud/transcripts'
import type { TurnTranslationReply, TurnTranslationSummary } from '@shared/cloud/translations'
import { isRecord } from '@shared/json'
import { toMilliseconds } from '@shared/time/durations'
import { landedTurns } from './language-tabs'
import { cloudTranslationsKey } from './use-reader-translations'

/** `fullText` counts where there are no lines with times. */
type ReadableText = Pick<TranscriptDetail, 'segments' | 'fullText'>

export function cloudTranslationQuery(transcriptId: string, translation: TurnTranslationSummary) {
  const { id, language, status, updatedAt } = translation
  return {
    queryKey: [...cloudTranslationsKey(transcriptId), id, status, updatedAt],
    queryFn: () => getTurnTranslation(transcriptId, language),
    staleTime: Infinity,
  }
}

export function textOfCloudTranslation({ turns, text }: TurnTranslationReply['translation']): ReadableText {
  const segments = landedTurns(turns).map(({ start, end, speaker, text }) => ({
    start: toMilliseconds(start),
    end: toMilliseconds(end),
    speaker,
    text: text ?? '',
  }))
  return { segments, fullText: turns === null ? (text ?? '') : '' }
}

export function textOfLocalTranslation({ translatedSegments, translatedText }: LocalTranslation): ReadableText {
  const lines = translatedSegments?.filter(isRecord) ?? []
  const segments = lines.flatMap(({ text, start, end, speaker }) =>
    typeof start === 'number' && typeof end === 'number'
      ? {
          text: String(text ?? ''),
          start: toMilliseconds(start),
          end: toMilliseconds(end),
          speaker: typeof speaker === 'string' ? speaker : null,
        }
      : [],
  )
  const fullText = translatedText || lines.map(({ text }) => String(text ?? '')).join('\n\n')
  return { segments: segments.length === lines.length ? segments : [], fullText }
}

/** A translation keeps the speakers of the day it was made. Its lines are spoken by whoever their originals are now. */
export function speakersNow(segments: readonly CloudTranscriptSegment[]) {
  const originals = new Map<string, CloudTranscriptSegment>()
  for (const segment of segments) {
    // A trim that goes through a line leaves it one of its times.
    originals.set(`from ${Math.round(segment.start)}`, segment).set(`to ${Math.round(segment.end)}`, segment)
  }
  return (turn: CloudTranscriptSegment): CloudTranscriptSegment => {
    const original = originals.get(`from ${Math.round(turn.start)}`) ?? originals.get(`to ${Math.round(turn.end)}`)
    if (!original) return turn
    return { ...turn, speaker: original.speaker ?? turn.speaker, speakerOverride: original.speakerOverride }
  }
}
