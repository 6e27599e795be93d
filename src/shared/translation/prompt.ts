/*
 * Builds the two parts of a translation request: the instructions, with the languages and the
 * shape of the answer, and the batch as JSON. `translateOnce` builds the first once per pass and
 * the second for each batch. The keys in the example must stay those that
 * `parseTranslationsResponse` reads, or its entries are dropped.
 */
import type { TranscriptSegment } from '../recordings/transcript'
import { UNKNOWN_SPEAKER } from '../speakers/labels'
import { englishNameOf } from './language-codes'

export function buildSystemPrompt(sourceLanguage: string | null | undefined, targetLanguage: string): string {
  // A source without a known name becomes a phrase that still fits the sentence, while an unknown
  // target appears as its bare code.
  const source = englishNameOf(sourceLanguage ?? '') ?? 'their original language'
  const target = englishNameOf(targetLanguage) ?? targetLanguage
  return `You are a professional translator. You translate segments of a meeting transcript from ${source} to ${target}.

Your output is always strict JSON of exactly this shape:
{"translations": [{"index": 0, "speaker": "Speaker A", "translated_text": "..."}, {"index": 1, "speaker": "Speaker B", "translated_text": "..."}]}

## Hard rules
1. Translate the "text" field of each input segment. Keep its meaning, register and tone.
2. Keep "speaker" verbatim. Never rename, merge or split speakers.
3. Keep "index" verbatim, so that each translation can be matched to its segment.
4. Never merge consecutive segments. Write one entry for each input segment: the output list is exactly as long as the input.
5. Write no commentary, headings or explanations, only the JSON object.
6. An empty or whitespace-only segment gets an empty "translated_text". Never drop it.
7. Keep proper nouns in their original form where that is the convention in ${target}.

## Output format
- The first character is { and the last character is }.
- No code fences, no preamble and no trailing text.

/no_think`
}

/** Each batch counts from 0, as the example does: a small model copies that more reliably than a large number. */
export function buildBatchPrompt(batch: TranscriptSegment[]): string {
  // `translateOnce` finds the segment by this position, so the batch must keep its order: with
  // batches of 10, the segment at 13 is sent as 3.
  const segments = batch.map(({ speaker = UNKNOWN_SPEAKER, text }, index) => ({ index, speaker, text: text.trim() }))
  return JSON.stringify({ segments })
}
