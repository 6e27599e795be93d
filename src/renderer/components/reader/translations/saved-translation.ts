/*
 * Turns the translation stored with a recording into timed lines. Lines that were saved as such go
 * first, a single text is aligned to the source segments, and null is returned where neither is
 * there. Missing times become 0.
 */
import type { RecordingDetail } from '@renderer/lib/library/local-detail'
import type { CloudTranscriptSegment } from '@shared/cloud/transcripts'
import { alignFlatTranslationToSourceSegments } from './align-translation'
import { hasSavedTranslation, savedTranslationLanguage } from './language-tabs'

interface SavedTranslation {
  language: string | null
  segments: CloudTranscriptSegment[]
}

/** The translation that the transcript itself came with. One that is a single text is spread over the lines. */
export function savedTranslationOf(detail: RecordingDetail): SavedTranslation | null {
  const { translatedSegments, translatedTo, originalText, fullText, language, segments } = detail
  if (!hasSavedTranslation({ translatedTo, language, originalText })) return null
  // Here `fullText` holds the translation, which shows in its differing from the original by more
  // than outer whitespace.
  const isFlat = originalText && originalText.trim() !== fullText.trim() && !detail.local
  const lines = translatedSegments?.length
    ? translatedSegments
    : isFlat && alignFlatTranslationToSourceSegments(segments, fullText)
  if (!lines) return null
  return {
    language: savedTranslationLanguage(translatedTo, null),
    segments: lines.map((line) => ({ ...line, start: line.start ?? 0, end: line.end ?? 0 })),
  }
}
