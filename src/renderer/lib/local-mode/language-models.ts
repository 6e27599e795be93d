/** Which language model of this computer a request runs on, and whether it can run now. */

import { desktop, logFailure } from '@renderer/lib/desktop'
import { addBreadcrumb } from '@renderer/lib/errors/reporting'
import { getDesktopSetting } from '@renderer/lib/settings'
import { errorMessage } from '@shared/errors'
import type { QueuePausedAnswer } from '@shared/models/language-model'
import { isLocalAiModel, resolveLocalLlmId } from './default-ai-model'
import { type ModelStates, readyModelIds } from './model-states'

export const LOCAL_LLM_BLOCKED_BY_RECORDING_REASON = 'On-device AI is paused while recording locally on this machine'

/** Smallest first. Rejects when the states cannot be read. */
export async function readReadyLlmIds(): Promise<string[]> {
  const rows = await desktop.offline.models.listStates()
  return readyLocalLlmIds(Object.fromEntries(rows.map((row) => [row.model_id, row])))
}

/** Takes the states of `useModelStates`, which follows the downloads. */
export function readyLocalLlmIds(states: ModelStates['states']): string[] {
  return readyModelIds(states).filter((modelId) => /^qwen3/i.test(modelId))
}

/** The model that a picker's value names. Null for a cloud value, and when no model is ready. Never rejects. */
export async function findLocalLlmId(pickerValue: string | undefined): Promise<string | null> {
  if (!isLocalAiModel(pickerValue)) return null
  const readyIds = await readReadyLlmIds().catch(logFailure('[Models] states not read:'))
  return readyIds?.length ? resolveLocalLlmId(pickerValue, readyIds) : null
}

/** A job would wait (`paused`), or be slow (`cpuRouted`), while a recording needs this computer. Never rejects. */
export async function probeLocalLlmQueue(llmModelId: string): Promise<Pick<QueuePausedAnswer, 'paused' | 'cpuRouted'>> {
  try {
    return await desktop.offline.transcribe.llmQueuePaused({ llmModelId })
  } catch (error) {
    reportOnce(llmModelId, errorMessage(error))
    return { paused: false, cpuRouted: false }
  }
}

/** For a person's question, which waits for whatever this computer transcribes, but not for hours until a meeting ends. */
export async function probeLocalLlmForQuestion(llmModelId: string): ReturnType<typeof probeLocalLlmQueue> {
  const probe = await probeLocalLlmQueue(llmModelId)
  const isMeeting = async () => (await desktop.offline.localWork.snapshot()).waitingForMeeting
  return { ...probe, paused: probe.paused && (await isMeeting().catch(() => true)) }
}

/** Many computers have no graphics card that a model fits, so it is slow there also without a recording. */
export async function ranLocalLlmOnProcessor(): Promise<boolean> {
  if (getDesktopSetting('qwen3_backend_picked')?.startsWith('cpu')) return true
  // Macs with Apple silicon name their graphics also when the model has nothing on them.
  const lastLoad = await desktop.offline.transcribe.llmEffectiveBackend().catch(() => null)
  return lastLoad?.ok === true && lastLoad.snapshot.gpuLayers === 0
}

/** Work that polls asks again and again. */
const reportedModels = new Set<string>()

function reportOnce(modelId: string, detail: string): void {
  if (reportedModels.has(modelId)) return
  reportedModels.add(modelId)
  console.warn(
    `[local-llm-readiness] queue not probed for ${modelId}; a job may wait until the recording ends:`,
    detail,
  )
  addBreadcrumb({
    category: 'offline.llm.local_queue_gate_probe_unavailable',
    level: 'warning',
    message: 'local-LLM queue-gate probe unavailable; enqueue-during-recording is possible again',
    data: { modelId, detail: detail.slice(0, 200) },
  })
}
