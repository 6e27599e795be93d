/** What there is to read of a translation, in the form of a transcript. */
import type { LocalTranslation } from '@bridge/namespaces/transcript'
import { queryClient } from '@renderer/lib/query-client'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { getTurnTranslation } from '@renderer/lib/transcript/translation-requests'
import type { CloudTranscriptSegment, TranscriptDetail } from '@shared/cloud/transcripts'
import type { TurnTranslationReply, TurnTranslationSummary } from '@shared/cloud/translations'
import { isRecord } from '@shared/json'
import { toMilliseconds } from '@shared/time/durations'
import { landedTurns } from './language-tabs'
import { savedTranslationOf } from './saved-translation'
import { useLanguageTabs } from './use-language-tabs'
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

/** Returns what reads the transcript in the language on show: the original as long as nothing is translated. */
export function useTextOnShow({ id, detail }: OpenRecording): () => Promise<ReadableText> {
  const saved = savedTranslationOf(detail)
  const tabs = useLanguageTabs({ transcriptId: id, text: detail, sourceLanguage: detail.language, saved })
  const { kind, language } = tabs.active
  const inLanguage = (translation: { language: string }) => translation.language === language

  async function readTranslation(): Promise<ReadableText | null> {
    if (kind === 'saved') return saved && { segments: saved.segments, fullText: '' }
    const local = kind === 'local' && tabs.local.find(inLanguage)
    if (local) return textOfLocalTranslation(local)
    const cloud = kind === 'cloud' && tabs.cloud.translations.find(inLanguage)
    return cloud ? textOfCloudTranslation(await queryClient.fetchQuery(cloudTranslationQuery(id, cloud))) : null
  }

  return async () => {
    const translation = await readTranslation()
    if (!translation?.segments.length && !translation?.fullText) return detail
    return { ...translation, segments: translation.segments.map(speakersNow(detail.segments)) }
  }
}
