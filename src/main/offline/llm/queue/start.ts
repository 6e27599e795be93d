import { runInBackground } from '@main/background'
import { getDatabase } from '@main/database/connection'
import { dropTextsOfOldLlmJobs } from '@main/database/local/llm-queue'
import type { Db } from '@main/database/statements'
import { combineStops, type Service } from '@main/lifecycle'
import type { LocalTranscriptionActivity } from '@main/offline/activity/activity'
import type { LlmRuntime } from '@main/offline/llm/runtime/runtime'
import { resolveQueueClaimGate } from '@main/offline/llm/runtime/sharing/queue-gate'
import { listReadyModels } from '@main/offline/models/ready-models'
import type { LocalRecordings } from '@main/offline/recordings/start'
import { getMainStringsLocale } from '@main/strings/table'
import { GpuHandover } from './gpu-handover'
import { OfflineLLMQueue } from './queue'
import { serveLlmQueue } from './serve'
import { makeLlmQueueWorker } from './worker'

export interface LlmJobs extends Service {
  queue: OfflineLLMQueue
  handover: GpuHandover
  stop(): void
}

interface Needs {
  llm: LlmRuntime
  activity: LocalTranscriptionActivity
  recordings: LocalRecordings
}

export function startLlmQueue({ llm, activity, recordings }: Needs): LlmJobs {
  const db = getDatabase()
  const queue = new OfflineLLMQueue({
    db,
    worker: makeLlmQueueWorker(llm, getMainStringsLocale),
    isLiveMeetingActive: () => activity.isLiveLocalTranscriptionActive(),
    mayClaim: async (llmModelId) => (await resolveQueueClaimGate(llm.readers, llmModelId)).allowed,
    residentModelId: () => loadedResidentModelId(db, llm),
  })
  const handover = new GpuHandover(queue, llm)
  return {
    queue,
    handover,
    afterStartUp: () => dropTextsOfOldLlmJobs(db),
    stop: combineStops(
      serveLlmQueue(queue, llm),
      recordings.events.on('deleting', (row) => queue.cancelJobsOfRecording(row.client_staging_id)),
      activity.onLocalTranscriptionIdle(() => {
        runInBackground('[llm-queue-worker] CPU-route release', () => handover.releaseOfflineLLMIfRoutedToCpu())
        queue.claimSoon()
      }),
      () => handover.stop(),
      () => queue.dispose(),
    ),
  }
}

function loadedResidentModelId(db: Db, { slot }: LlmRuntime): string | null {
  const path = slot.getLoadedModelPath()
  return (path && listReadyModels(db).find((model) => model.file_path === path)?.model_id) || null
}
