/**
 * Has the language model of this computer write the summary and the chapters of a recording in the account, from its words
 * as they are there: for a person who has declined cloud AI.
 */

import { localSummaryStyle } from '@renderer/lib/ai/summary-style'
import { findLocalLlmId } from '@renderer/lib/local-mode/language-models'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { getTranscript, saveChapters, saveSummary } from '@renderer/lib/transcript/requests'
import { generateOnDevice } from '@renderer/meeting/save/on-device-notes'
import { NO_LANGUAGE_MODEL } from '@shared/cloud/ai'
import { insideTrim } from '@shared/cloud/transcripts'
import { AppError } from '@shared/errors'
import { readAnalysis } from '@shared/summary/analysis'
import { buildSummaryPrompt } from '@shared/summary/build-prompt'
import { buildLocalChaptersPrompt } from '@shared/summary/chapters-prompt'
import { chaptersOfAnswer, chaptersTranscript } from '@shared/summary/chapters-transcript'
import { localSummaryProblem } from '@shared/summary/check'
import { polishLocalSummaryOutput } from '@shared/summary/polish'
import { namedTranscriptText } from '@shared/summary/transcript-text'
import { SECOND } from '@shared/time/durations'
import type { RegenerateChoice } from './regenerate'

/** `model` is a picker's value. */
export async function writeSummaryForAccount(
  recording: OpenRecording,
  model: string,
  { style = localSummaryStyle(), detail }: Partial<RegenerateChoice> = {},
): Promise<void> {
  const transcriptText = namedTranscriptText(recording.detail)
  if (!transcriptText) throw noWords()
  const prompt = buildSummaryPrompt({
    transcriptText,
    meetingTitle: recording.title,
    notes: '',
    blueprint: null,
    style,
    isDetailed: detail === 'detailed',
  })
  const text = await generate(recording, model, prompt)
  const problem = localSummaryProblem(text, 'combined-summary')
  if (problem) throw new Error(`local summary not usable: ${problem}`)
  // Some may have been ticked while the model wrote.
  const { actionItems: present } = await getTranscript(recording.id)
  const { oneLiner, summaryMarkdown, suggestedName, topicTags, ...rest } = readAnalysis(
    polishLocalSummaryOutput(text),
    present,
  )
  const extras = {
    oneLinerSummary: oneLiner,
    suggestedTranscriptName: suggestedName,
    topicLabels: topicTags.map(({ label }) => label),
    ...rest,
  }
  // The recording may have been trimmed while the model wrote.
  await saveSummary(recording.id, { summaryMarkdown, extras, trimmedAt: recording.detail.trim?.trimmedAt })
}

export async function writeChaptersForAccount(recording: OpenRecording, model: string): Promise<void> {
  const segments = recording.detail.segments.map(({ start, end, text, speaker }) => ({
    start: start / SECOND,
    end: end / SECOND,
    text,
    speaker: speaker ?? undefined,
  }))
  const transcript = chaptersTranscript(segments, recording.duration)
  if (!transcript) throw noWords()
  const prompt = { prompt: buildLocalChaptersPrompt(transcript), transcript: transcript.text }
  const chapters = chaptersOfAnswer(await generate(recording, model, prompt), transcript, recording.title)
  if (chapters.length === 0) throw new Error('the answer has no chapters')
  await saveChapters(recording.id, insideTrim(chapters, recording.detail.trim))
}

async function generate(
  { title, here }: OpenRecording,
  model: string,
  prompt: { prompt: string; transcript: string },
): Promise<string> {
  const llmModelId = await findLocalLlmId(model)
  if (!llmModelId) throw new AppError(NO_LANGUAGE_MODEL, 'No language model is ready')
  return (await generateOnDevice(title, prompt, llmModelId, { stagingId: here })).text
}

function noWords(): AppError {
  return new AppError('NO_TRANSCRIPT', 'This recording has no words')
}
