/** How every AI helper gets its answer: on this computer when a model here is chosen, else from the cloud if it may. */
import { cloudAiDecision } from '@renderer/lib/ai/cloud-ai-gate'
import { getAIConsentState } from '@renderer/lib/consent'
import { isLocalAiModel, LOCAL_AI_MODEL_AUTO } from '@renderer/lib/local-mode/default-ai-model'
import { findLocalLlmId, LOCAL_LLM_BLOCKED_BY_RECORDING_REASON } from '@renderer/lib/local-mode/language-models'
import type { AiHelper } from '@shared/live-ai/helper'
import {
  HELPERS_WOULD_USE_CLOUD,
  LOCAL_AI_PAUSED_BY_RECORDING_HUMAN,
  type LocalAiFailureReason,
  NO_MODEL_INSTALLED,
  resolveLocalAiFailureReason,
} from './failure-reason'
import { failure, type HelperOutcome, type RunOptions } from './helper-run'
import { surfaceLocalAiUnavailable } from './local-ai-gate'
import { runInCloud } from './run-in-cloud'
import { type DeviceOptions, type DeviceOutcome, runOnDevice } from './run-on-device'

/** Never rejects. */
export async function runHelper<Request, Answer>(
  helper: AiHelper<Request, Answer>,
  request: Request,
  options: RunOptions & DeviceOptions,
): Promise<HelperOutcome<Answer>> {
  const outcome = await findAnswer(helper, request, options)
  if (outcome.path === 'none') options.onFailure?.(outcome)
  return outcome
}

async function findAnswer<Request, Answer>(
  helper: AiHelper<Request, Answer>,
  request: Request,
  options: RunOptions & DeviceOptions,
): Promise<HelperOutcome<Answer>> {
  const { recording, signal } = options
  const modelId = await pickModel(options.modelId)
  const local: DeviceOutcome<Answer> = isLocalAiModel(modelId)
    ? await runOnDevice(helper, request, { ...options, modelId })
    : { answer: null, error: HELPERS_WOULD_USE_CLOUD }
  if (signal?.aborted) return failure('aborted')
  if (local.answer && !helper.isEmpty?.(local.answer)) return { answer: local.answer, path: 'local' }
  if (!local.answer && isLocalAiModel(modelId)) {
    // Every scan of a meeting on this computer ends like this.
    const report = local.error === LOCAL_LLM_BLOCKED_BY_RECORDING_REASON ? console.info : console.warn
    report(`[${helper.name}] no answer on this computer:`, local.error ?? 'the model wrote nothing usable')
  }

  const { allowed } = await cloudAiDecision(recording, helper.name)
  const cloud = allowed ? await runInCloud(helper, request, signal) : null
  if (signal?.aborted) return failure('aborted')
  if (cloud?.answer) return cloud
  if (local.answer) return { answer: local.answer, path: 'local' }
  // Who chose this computer and gave no consent wants to know what went wrong here.
  if (cloud && !(cloud.path === 'none' && cloud.problem === 'no-consent' && isLocalAiModel(modelId))) return cloud

  // It did run, so a warning that it cannot would be wrong.
  if (local.error === null) return failure('failed')
  const reason = await resolveLocalAiFailureReason(local.error)
  if (!allowed) surfaceLocalAiUnavailable(reason)
  return failureFor(reason)
}

/** For a person who has declined cloud AI, any model here will do. */
async function pickModel(chosen: string | undefined): Promise<string | undefined> {
  if (isLocalAiModel(chosen) || (await getAIConsentState(true)).status !== 'denied') return chosen
  return (await findLocalLlmId(LOCAL_AI_MODEL_AUTO)) ? LOCAL_AI_MODEL_AUTO : chosen
}

function failureFor(reason: LocalAiFailureReason): HelperOutcome<never> {
  if (reason === LOCAL_AI_PAUSED_BY_RECORDING_HUMAN) return failure('paused')
  return failure(reason === NO_MODEL_INSTALLED || reason === HELPERS_WOULD_USE_CLOUD ? 'no-model' : 'failed')
}
