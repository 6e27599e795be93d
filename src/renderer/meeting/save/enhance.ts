/** Has a language model write a meeting's enhanced notes: the one on this computer, or the cloud's where that is allowed. */
import { cloudAiDecision } from '@renderer/lib/ai/cloud-ai-gate'
import { parseRateLimitResponse } from '@renderer/lib/ai/rate-limit'
import { type WhoAnswers, whoAnswers } from '@renderer/lib/ai/who-answers'
import { APIError } from '@renderer/lib/cloud/client'
import { postForText } from '@renderer/lib/cloud/event-stream'
import { apiPath } from '@renderer/lib/cloud/path'
import { ensureAIConsent, getAIConsentState } from '@renderer/lib/consent'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { friendlyErrorMessage } from '@renderer/lib/errors'
import { getT } from '@renderer/lib/i18n'
import { isLocalAiModel } from '@renderer/lib/local-mode/default-ai-model'
import { findLocalLlmId } from '@renderer/lib/local-mode/language-models'
import { resolveLocalAiFailureReason } from '@renderer/meeting/ai/failure-reason'
import { isLiveMeetingStatus } from '@renderer/meeting/state/meeting-state'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { NO_LANGUAGE_MODEL } from '@shared/cloud/ai'
import type { EnhanceRequest } from '@shared/cloud/meetings'
import { errorMessage } from '@shared/errors'
import { copiesOf } from '@shared/recordings/copies'
import { blueprintOf, type SummaryBlueprint } from '@shared/summary/blueprint'
import { mergeWriteUp, type NotesRequest, readNotesAnswer } from '@shared/summary/enhanced-notes'
import { ownNotesForSummary } from '@shared/summary/write-up'
import type { EnhanceFailure } from './events'
import type { SavePipelineInput } from './input'
import { LOG_TAG } from './log'
import { type OnDeviceOptions, writeNotesOnDevice } from './on-device-notes'
import { namedTranscriptOf } from './speakers'
import { saveWords } from './words'

export type EnhanceResult = { markdown: string } | { failure: EnhanceFailure }

/** Never rejects, and stores nothing. `isRequested`: the person has just asked for the notes, and not only saved a meeting. */
export async function enhanceNotes(
  input: SavePipelineInput,
  transcriptId: string,
  signal: AbortSignal,
  { isRequested = false } = {},
): Promise<EnhanceResult> {
  const { t } = getT(saveWords)
  const transcriptText = namedTranscriptOf(input) || input.transcriptText
  if (!transcriptText.trim()) return { failure: { error: t('meetingSaveNothingToEnhance'), isFinal: true } }
  const blueprint = await findBlueprint(input.templateId)
  const request = { title: input.title, notes: ownNotesForSummary(input.notes), transcriptText, blueprint }
  const writer = await findWriter(input, transcriptId, isRequested ? ensureAIConsent : askOnceForConsent)
  if (writer.by === 'nobody') return { failure: { error: t('meetingSaveCloudAiOff'), skippedByChoice: true } }
  const result =
    writer.by === 'here'
      ? await writeOnDevice(request, writer.model, {
          stagingId: copiesOf({ id: transcriptId }).here,
          language: input.offlineLanguage,
          signal,
        })
      : await writeInCloud(request, input, transcriptId, signal)
  return 'failure' in result ? result : { markdown: mergeWriteUp(input.notes, result.markdown) }
}

/** Loads the model while the recording is being saved. Never rejects. */
export async function prefetchLocalLlmWarmup(input: SavePipelineInput): Promise<void> {
  const llmModelId = input.skipEnhance ? null : await findLocalLlmId(localModelOf(input))
  if (!llmModelId) return
  const reply = await desktop.offline.transcribe
    .llmWarmup({ llmModelId })
    .catch(logFailure(`${LOG_TAG} warmup prefetch failed (non-fatal):`))
  console.info(`${LOG_TAG} warm-up of ${llmModelId}:`, reply?.ok ? 'ready' : 'failed', reply?.elapsedMs)
}

function localModelOf({ offlineLlmModelId, modelId }: SavePipelineInput): string | undefined {
  return [offlineLlmModelId, modelId ?? undefined].find(isLocalAiModel)
}

/** The model that the meeting was set to, else the one that may read it. */
async function findWriter(
  input: SavePipelineInput,
  transcriptId: string,
  askConsent: (reason: string) => Promise<boolean>,
): Promise<WhoAnswers> {
  const model = localModelOf(input)
  if (model) return { by: 'here', model }
  const { meetingSessionId, modelId } = input
  const { allowed } = await cloudAiDecision({ meetingSessionId, transcriptId }, 'enhance')
  // Whoever prefers cloud AI, and keeps this meeting from it, gets no notes; whoever has declined it prefers this computer.
  if (!allowed && (await getAIConsentState(true)).status !== 'denied') return { by: 'nobody', why: 'no-consent' }
  const reason = getT(saveWords).t('meetingSaveConsentReason')
  return whoAnswers({ model: modelId, isPrivate: !allowed, reason, askConsent })
}

async function writeOnDevice(
  request: NotesRequest,
  pickerValue: string,
  options: OnDeviceOptions,
): Promise<EnhanceResult> {
  const { t } = getT(saveWords)
  const llmModelId = await findLocalLlmId(pickerValue)
  if (!llmModelId) return { failure: { error: t('meetingSaveNoModel'), isFinal: true } }
  try {
    return { markdown: (await writeNotesOnDevice(request, llmModelId, options)).text }
  } catch (error) {
    console.warn(`${LOG_TAG} the on-device model wrote no notes:`, error)
    const reason = await resolveLocalAiFailureReason(errorMessage(error))
    return { failure: { error: t('meetingSaveOnDeviceFailed', { reason }) } }
  }
}

async function writeInCloud(
  request: NotesRequest,
  { modelId }: SavePipelineInput,
  transcriptId: string,
  signal: AbortSignal,
): Promise<EnhanceResult> {
  try {
    const { inAccount } = copiesOf({ id: transcriptId })
    const body: EnhanceRequest = { ...request, model: modelId || undefined, transcriptId: inAccount ?? undefined }
    const { text } = await postForText(apiPath`/meetings/enhance-stream`, body, { signal })
    return { markdown: readNotesAnswer(text) }
  } catch (error) {
    console.warn(`${LOG_TAG} the cloud wrote no notes:`, error)
    return { failure: await describeCloudFailure(error) }
  }
}

/** Nobody is asked again after each meeting, nor in the middle of the next one. The recording's page can write the notes. */
async function askOnceForConsent(reason: string): Promise<boolean> {
  const { status } = await getAIConsentState(true)
  if (status !== 'unknown') return status === 'granted'
  return !isLiveMeetingStatus(useMeetingStore.getState().status) && ensureAIConsent(reason)
}

async function describeCloudFailure(error: unknown): Promise<EnhanceFailure> {
  if (!(error instanceof APIError)) return { error: friendlyErrorMessage(error) }
  if (error.code === NO_LANGUAGE_MODEL) return { error: error.message, isFinal: true }
  const { status, body = {} } = error
  const rateLimit = status === 429 && (await parseRateLimitResponse(Response.json(body, { status })))
  return rateLimit ? { error: rateLimit.message, rateLimit } : { error: friendlyErrorMessage(error) }
}

export async function findBlueprint(templateId: string | null): Promise<SummaryBlueprint | null> {
  if (!templateId) return null
  const templates = await desktop.blueprints.getCached().catch(logFailure(`${LOG_TAG} templates not read:`))
  const template = templates?.find(({ id }) => id === templateId)
  return template ? blueprintOf(template) : null
}
