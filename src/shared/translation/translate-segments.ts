import { errorMessage } from '../errors'
import type { TranscriptSegment, TranscriptWord } from '../recordings/transcript'
import { withoutThoughts } from '../summary/answer-text'
import type { Seconds } from '../time/durations'
import { parseTranslationsResponse } from './parse-answer'
import { buildBatchPrompt, buildSystemPrompt } from './prompt'

export const BATCH_SIZE = 10
/** A model that fails this often in a row will not do better on the remaining batches. */
const MAX_FAILED_JOBS_IN_A_ROW = 3

/** Resolves with the model's answer, and rejects when its job fails. */
export type BatchRunner = (batch: { system: string; prompt: string; signal: AbortSignal }) => Promise<string>

interface TranslateSegmentsRequest {
  segments: TranscriptSegment[]
  sourceLanguage?: string | null
  /** A code from `qwen3LabelToBcp47Code`. */
  translateTo: string
  runBatch: BatchRunner
  signal: AbortSignal
  /** After each batch, from 0 to 100. */
  onProgress?(percent: number): void
  /** With each line, as soon as there is its text. */
  onTranslated?(segment: TranscriptSegment, text: string): void
}

interface TranslateSegmentsResult {
  /** One for each source segment, with its times and speaker. Without a translation it is the source segment. */
  translatedSegments: TranscriptSegment[]
  /** `partial` lacks a line here and there. When the model breaks off, it has `failed`. */
  translationStatus: 'translated' | 'partial' | 'failed' | 'cancelled'
  /** For `partial` and `failed`. */
  error: string | null
}

/** Never rejects. */
export async function translateSegmentsWithQwen3(request: TranslateSegmentsRequest): Promise<TranslateSegmentsResult> {
  const { segments, signal } = request
  const spoken = segments.filter((segment) => segment.text.trim())
  const { texts, failure, hasGivenUp } = await translateInBatches(spoken, request)
  if (signal.aborted) return { translatedSegments: segments, translationStatus: 'cancelled', error: null }

  const missing = spoken.length - texts.size
  const error = missing > 0 ? `${missing} of ${spoken.length} segments were not translated: ${failure}` : null
  if (missing > 0 && (texts.size === 0 || hasGivenUp)) {
    return { translatedSegments: segments, translationStatus: 'failed', error }
  }
  const translatedSegments = segments.map((segment) => {
    const text = texts.get(segment)
    return text ? { ...segment, text, words: rebuildWordsForTranslation(text, segment.start, segment.end) } : segment
  })
  return { translatedSegments, translationStatus: missing > 0 ? 'partial' : 'translated', error }
}

/** A translation has no word times, so one word spans the segment. */
export function rebuildWordsForTranslation(text: string, start: Seconds, end: Seconds): TranscriptWord[] {
  return text.trim() ? [{ text: text.trim(), start, end }] : []
}

/** Small models leave out a line now and then, so what is missing is asked for once more. */
async function translateInBatches(segments: TranscriptSegment[], request: TranslateSegmentsRequest) {
  const first = await translateOnce(segments, request)
  const missing = segments.filter((segment) => !first.texts.has(segment))
  if (first.texts.size === 0 || missing.length === 0) return first
  const second = await translateOnce(missing, { ...request, onProgress: undefined })
  return {
    texts: new Map([...first.texts, ...second.texts]),
    failure: second.failure,
    // Batches that failed here and there the first time come in a row now.
    hasGivenUp: first.hasGivenUp && second.hasGivenUp,
  }
}

async function translateOnce(segments: TranscriptSegment[], request: TranslateSegmentsRequest) {
  const { runBatch, signal } = request
  const system = buildSystemPrompt(request.sourceLanguage, request.translateTo)
  const texts = new Map<TranscriptSegment, string>()
  let failure = 'the answer left them out'
  let failedInARow = 0
  for (let from = 0; from < segments.length; from += BATCH_SIZE) {
    if (signal.aborted || failedInARow === MAX_FAILED_JOBS_IN_A_ROW) break
    const batch = segments.slice(from, from + BATCH_SIZE)
    try {
      const answer = await runBatch({ system, prompt: buildBatchPrompt(batch), signal })
      const parsed = parseTranslationsResponse(withoutThoughts(answer))
      failedInARow = 0
      if (!parsed) failure = 'the answer could not be read'
      for (const { index, translated_text } of parsed?.translations ?? []) {
        const segment = batch[index]
        // An empty translation would erase what was said.
        if (!segment || texts.has(segment) || !translated_text.trim()) continue
        texts.set(segment, translated_text.trim())
        request.onTranslated?.(segment, translated_text.trim())
      }
    } catch (error) {
      failure = errorMessage(error)
      failedInARow++
    }
    request.onProgress?.(((from + batch.length) / segments.length) * 100)
  }
  return { texts, failure, hasGivenUp: failedInARow === MAX_FAILED_JOBS_IN_A_ROW }
}
