/*
 * Judges the summary and the text apart, so either can come from this computer while the other
 * stays the cloud's, and hands back the same detail when nothing needs filling.
 */
import type { LocalFallbackSummary } from '@bridge/namespaces/transcript'
import { hasText } from '@renderer/lib/library/detail'
import { type RecordingDetail, toCloudSegment } from '@renderer/lib/library/local-detail'

/** Fills what the cloud does not have yet with what this computer holds of the recording. */
export function withLocalFallback(detail: RecordingDetail, fallback: LocalFallbackSummary | null): RecordingDetail {
  if (!fallback) return detail
  const { transcriptText, transcriptSegments, enrichmentEnhancedContent } = fallback
  // A blank local summary counts as nothing to fill, so the cloud's empty value stays as it is.
  const hasSummary = Boolean(detail.summaryMarkdown?.trim()) || !enrichmentEnhancedContent.trim()
  const filled = hasSummary ? detail : { ...detail, summaryMarkdown: enrichmentEnhancedContent }
  if (hasText(detail) || !(transcriptText || transcriptSegments?.length)) return filled
  const segments = (transcriptSegments ?? []).map(toCloudSegment)
  return { ...filled, segments, words: [], fullText: transcriptText ?? segments.map(({ text }) => text).join(' ') }
}
