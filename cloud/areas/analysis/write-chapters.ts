import type { LanguageModel } from '@cloud/areas/ai/language-model'
import { Refusal } from '@cloud/http/refusal'
import type { CloudChapter, TranscriptDetail } from '@shared/cloud/transcripts'
import { speakerNameFor } from '@shared/speakers/names'
import { buildLocalChaptersPrompt } from '@shared/summary/chapters-prompt'
import { chaptersOfAnswer, chaptersTranscript } from '@shared/summary/chapters-transcript'
import { SECOND } from '@shared/time/durations'

/** Rejects with a `Refusal`; the chapters that there are stay. */
export async function writeChapters(
  model: LanguageModel,
  { segments, speakers, duration, fileName }: TranscriptDetail,
  signal: AbortSignal,
): Promise<CloudChapter[]> {
  const names = Object.fromEntries(speakers.map(({ label, displayName }) => [label, displayName ?? '']))
  const lines = segments.map(({ text, start, end, speaker }) => ({
    text,
    start: start / SECOND,
    end: end / SECOND,
    speaker: speakerNameFor(names, speaker) || (speaker ?? undefined),
  }))
  const transcript = chaptersTranscript(lines, duration)
  if (!transcript) throw new Refusal(409, 'NO_TRANSCRIPT', 'This recording has no words to find chapters in.')
  const prompt = buildLocalChaptersPrompt(transcript)
  const answer = await model.write({ prompt, transcript: transcript.text }, signal)
  const chapters = chaptersOfAnswer(answer, transcript, fileName)
  if (chapters.length === 0) throw new Refusal(502, 'LANGUAGE_MODEL_FAILED', 'The language model found no chapters.')
  return chapters.map(({ start, end, headline, summary }) => ({ start, end, headline, gist: summary }))
}
