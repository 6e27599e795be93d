import { type UserLanguageModel, unusableAnswer } from '@cloud/areas/ai/language-model'
import { summaryWishesOf } from '@cloud/areas/preferences/preferences'
import { Refusal } from '@cloud/http/refusal'
import type { Store } from '@cloud/store/store'
import type { SummaryDetail } from '@shared/cloud/preferences'
import { type CloudChapter, insideTrim, type LlmUsage, type TranscriptDetail } from '@shared/cloud/transcripts'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { namesOfSpeakers } from '@shared/speakers/names'
import { speakerDisplayName } from '@shared/speakers/segment-speakers'
import { buildLocalChaptersPrompt } from '@shared/summary/chapters-prompt'
import { chaptersOfAnswer, chaptersTranscript } from '@shared/summary/chapters-transcript'
import { localSummaryProblem } from '@shared/summary/check'
import { combinedPromptTemplate } from '@shared/summary/combined-template'
import { polishLocalSummaryOutput } from '@shared/summary/polish'
import { fillSummaryPrompt } from '@shared/summary/prompt'
import type { SummaryStyle } from '@shared/summary/styles'
import { namedTranscriptText } from '@shared/summary/transcript-text'
import { SECOND } from '@shared/time/durations'
import { addLlmUsage } from './analysis'

interface RegenerateChoice {
  style?: SummaryStyle
  detail?: SummaryDetail
}

/** Rejects with a `Refusal`; what the recording has is left as it is. The answer is one for `readAnalysis`. */
export async function writeAnalysis(
  store: Store,
  userId: string,
  model: UserLanguageModel,
  transcript: TranscriptDetail,
  choice: RegenerateChoice,
  signal: AbortSignal,
): Promise<{ answer: string; summaryStyle: SummaryStyle }> {
  const text = namedTranscriptText(transcript)
  if (!text) throw new Refusal(409, 'NO_TRANSCRIPT', FAILURE_SENTENCES.recordingWordless)
  const wishes = summaryWishesOf(store, userId)
  const summaryStyle = choice.style ?? wishes.style
  const prompt = fillSummaryPrompt(combinedPromptTemplate(null, summaryStyle), {
    transcript: text,
    meetingTitle: transcript.fileName,
    isDetailed: choice.detail ? choice.detail === 'detailed' : wishes.isDetailed,
    hasBoldKeywords: wishes.hasBoldKeywords,
  })
  const onUsage = (usage: LlmUsage) => addLlmUsage(store, transcript.id, usage)
  const answer = await model.write({ prompt, transcript: text, onUsage }, signal)
  const problem = localSummaryProblem(answer, 'write-up')
  if (problem) throw unusableAnswer(problem)
  return { answer: polishLocalSummaryOutput(answer), summaryStyle }
}

/** Rejects with a `Refusal`; the chapters that there are stay. */
export async function writeChapters(
  store: Store,
  model: UserLanguageModel,
  { id, segments, speakers, duration, fileName, trim }: TranscriptDetail,
  signal: AbortSignal,
): Promise<CloudChapter[]> {
  const names = namesOfSpeakers(speakers)
  const lines = segments.map((segment) => ({
    text: segment.text,
    start: segment.start / SECOND,
    end: segment.end / SECOND,
    speaker: speakerDisplayName(segment, names) ?? undefined,
  }))
  const transcript = chaptersTranscript(lines, duration)
  if (!transcript) throw new Refusal(409, 'NO_TRANSCRIPT', FAILURE_SENTENCES.recordingWordless)
  const prompt = buildLocalChaptersPrompt(transcript)
  const onUsage = (usage: LlmUsage) => addLlmUsage(store, id, usage)
  const answer = await model.write({ prompt, transcript: transcript.text, onUsage }, signal)
  const chapters = chaptersOfAnswer(answer, transcript, fileName)
  if (chapters.length === 0) throw unusableAnswer()
  // They run from the beginning to the end of the whole recording.
  return insideTrim(chapters, trim).map(({ summary, ...chapter }) => ({ ...chapter, gist: summary }))
}
