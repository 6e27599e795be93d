import { desktop } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import {
  findLocalLlmId,
  probeLocalLlmForQuestion,
  ranLocalLlmOnProcessor,
} from '@renderer/lib/local-mode/language-models'
import {
  computeLocalLlmTimeoutMs,
  followLocalLlmText,
  newLocalLlmJobId,
  runLocalLlmWithBudget,
} from '@renderer/lib/local-mode/on-device-ai'
import type { MeetingQuestion } from '@shared/cloud/meeting-chat'
import { errorMessage } from '@shared/errors'
import { meetingQuestionPrompt } from '@shared/live-ai/ask'
import type { HelperPrompt } from '@shared/live-ai/helper'
import { withoutThoughts } from '@shared/summary/answer-text'
import { resolveLocalAiFailureReason } from '../failure-reason'
import type { AskAnswer, AskOptions } from './types'
import { askWords } from './words'

/** The jobs whose text was longer than the model could read, so that its beginning was left out. */
const shortenedJobs = new Set<string>()

/** `pickerValue` is an on-device row of the model picker. Never rejects. */
export function askOnDevice(pickerValue: string, request: MeetingQuestion, options: AskOptions): Promise<AskAnswer> {
  return answerOnDevice(pickerValue, meetingQuestionPrompt(request), options)
}

/** The same for any question with its own instructions. */
export async function answerOnDevice(
  pickerValue: string,
  prompt: HelperPrompt,
  { signal, onChunk, onCpuRoute, clientStagingId }: AskOptions,
): Promise<AskAnswer> {
  const { t } = getT(askWords)
  const llmModelId = await findLocalLlmId(pickerValue)
  if (!llmModelId) return { outcome: 'notice', text: t('meetingAskNoModel'), needsModel: true }
  const queue = await probeLocalLlmForQuestion(llmModelId)
  if (queue.paused) return { outcome: 'notice', text: t('meetingAskDevicePaused') }
  if (queue.cpuRouted) onCpuRoute?.()

  const promptLength = prompt.transcript.length + prompt.question.length
  const cpuRouted = queue.cpuRouted || (await ranLocalLlmOnProcessor())
  const budgetMs = computeLocalLlmTimeoutMs(promptLength, { cpuRouted })
  const jobId = newLocalLlmJobId()
  let written = ''
  const stopFollowing = followLocalLlmText(jobId, (text) => {
    written = text
    onChunk?.(withoutThoughts(text))
  })
  // A page has one listener for this push, and each of ours does the same.
  desktop.offline.transcribe.onLlmContextTruncation((warning) => shortenedJobs.add(warning.jobId))
  const job = { ...prompt, op: 'ask', llmModelId, jobId, priority: 'question', clientStagingId } as const
  const reply = await runLocalLlmWithBudget(desktop.offline.transcribe, job, budgetMs, { signal })
    .catch((error: unknown) => ({ ok: false, error: errorMessage(error) }) as const)
    .finally(stopFollowing)

  const text = withoutThoughts(reply.ok ? reply.text : written).trim()
  const isShortened = shortenedJobs.delete(jobId)
  if (signal?.aborted) return { outcome: 'stopped', text }
  if (!reply.ok) {
    const reason = await resolveLocalAiFailureReason(reply.error)
    return { outcome: 'failed', text, error: t('meetingAskDeviceFailed', { reason }) }
  }
  if (!text) return { outcome: 'failed', text, error: t('meetingAskEmpty') }
  // Part of the answer, because whoever reads it again later must know it too.
  return {
    outcome: 'answered',
    text: isShortened ? `${text}\n\n*${t('meetingAskShortened')}*` : text,
    source: 'device',
  }
}
