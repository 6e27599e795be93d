/** The AI helpers that are asked once. None rejects: every failure ends in the empty answer. */
import { type CritiqueRequest, critiqueHelper, type MeetingCritique } from '@shared/live-ai/critique'
import type { TranscriptRequest } from '@shared/live-ai/helper'
import { type PolishRequest, polishHelper } from '@shared/live-ai/polish'
import { type SpeakerHint, type SpeakerHintsRequest, speakerHintsHelper } from '@shared/live-ai/speaker-hints'
import { EMPTY_WHY_EXTRACTION, type WhyExtractionResponse, whyExtractionHelper } from '@shared/live-ai/why-extraction'
import { stripAiMarkers } from '@shared/notes/ai-markers'
import { reinjectImages, stripBase64ImagesForLLM } from '@shared/notes/pictures'
import { markRewrite } from '@shared/summary/enhanced-notes'
import type { RunOptions } from './helper-run'
import { runHelper } from './run-helper'

/**
 * Counted after markers and pictures are removed, so they use up none of the sample.
 */
const MAX_VOICE_SAMPLE_CHARS = 2000

export async function fetchCritique(
  request: CritiqueRequest,
  options: RunOptions,
): Promise<{ critique: MeetingCritique | null; path: 'none' | 'local' | 'cloud' }> {
  const notes = notesForModel(request.notes)
  // The notes are checked after cleaning, since that is what the model would get. This early
  // return starts no run, so onFailure is not called.
  if (!request.transcriptText.trim() || !notes) return { critique: null, path: 'none' }
  const { answer, path } = await runHelper(critiqueHelper, { ...request, notes }, options)
  return { critique: answer, path }
}

export async function fetchWhyExtraction(
  request: TranscriptRequest,
  options: RunOptions,
): Promise<WhyExtractionResponse> {
  if (!request.transcriptText.trim()) return EMPTY_WHY_EXTRACTION
  // No decisions and no answer look alike to the caller, who can tell them apart only through
  // onFailure.
  return (await runHelper(whyExtractionHelper, request, options)).answer ?? EMPTY_WHY_EXTRACTION
}

export async function fetchSpeakerHints(request: SpeakerHintsRequest, options: RunOptions): Promise<SpeakerHint[]> {
  if (!request.transcriptText.trim() || request.attendees.length === 0) return []
  // Spread first, so that cannotWait holds whatever the caller passed. Without it the hints would
  // queue until the recording ends.
  return (await runHelper(speakerHintsHelper, request, { ...options, cannotWait: true })).answer?.mappings ?? []
}

/** The rewritten notes, with the model's lines marked and their pictures put back. */
export async function polishNotes(
  { notes, style, voiceSample = '' }: PolishRequest,
  options: RunOptions,
): Promise<string | null> {
  // The sample is sent for 'my-voice' alone; for another style it stays undefined.
  const sample = style === 'my-voice' ? notesForModel(voiceSample).slice(0, MAX_VOICE_SAMPLE_CHARS) : undefined
  const request = { notes: notesForModel(notes), style, voiceSample: sample }
  if (!request.notes) return null
  const { answer } = await runHelper(polishHelper, request, options)
  // Both calls take the notes as they came in, not the cleaned ones in the request: the pictures
  // exist only there, and the person's own lines are found by comparison with them. A null answer
  // passes through.
  return answer && reinjectImages(notes, markRewrite(notes, answer.markdown))
}

/**
 * Also used for the notes of a scan, so the helpers see the same cleaned text.
 */
export function notesForModel(markdown: string): string {
  return stripBase64ImagesForLLM(stripAiMarkers(markdown)).trim()
}
