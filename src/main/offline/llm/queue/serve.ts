import { llmQueue } from '@bridge/namespaces/offline/transcribe'
import { id } from '@bridge/schemas/common'
import * as schemas from '@bridge/schemas/llm-queue'
import { optionalModel } from '@bridge/schemas/llm-runtime'
import { forUser } from '@main/database/for-user'
import { combineStops } from '@main/lifecycle'
import type { LlmRuntime } from '@main/offline/llm/runtime/runtime'
import {
  queuePausedProbeAnswer,
  resolveLiveRecordingLlmRouteNow,
  resolveQueueClaimGate,
} from '@main/offline/llm/runtime/sharing/queue-gate'
import { okReply, valueOr } from '@main/replies'
import { serve } from '@main/serve'
import { broadcast } from '@main/window/push'
import type { Unsubscribe } from '@shared/events'
import type { LlmJobUpdateEvent } from '@shared/models/language-model'
import { cancelPageJob, isVisibleToCurrentUser, runPageJob, runTestJob } from './page-jobs'
import type { OfflineLLMQueue } from './queue'

export function serveLlmQueue(queue: OfflineLLMQueue, { slot, readers }: LlmRuntime): Unsubscribe {
  const stopServing = serve(llmQueue, {
    llmRun: {
      args: [schemas.runRequest],
      run: okReply(forUser((_db, userId, request) => runPageJob(queue, userId, request))),
    },
    llmTest: {
      args: [id, id.optional()],
      run: okReply(
        forUser((_db, userId, llmModelId, jobId) => {
          slot.peekGlobalOfflineLLMService()?.clearLoadFailure()
          return runTestJob(queue, userId, llmModelId, jobId)
        }),
      ),
    },
    llmCancel: {
      args: [schemas.jobToCancel],
      run: (_caller, job) => cancelPageJob(queue, typeof job === 'string' ? job : job.jobId),
      refuse: () => false,
    },
    llmQueuePaused: {
      args: [optionalModel],
      run: valueOr({ paused: false, reason: null, cpuRouted: false }, async (_caller, model) =>
        queuePausedProbeAnswer(
          await resolveQueueClaimGate(readers, model?.llmModelId),
          await resolveLiveRecordingLlmRouteNow(readers, model?.llmModelId),
        ),
      ),
    },
  })
  return combineStops(stopServing, queue.on('job-update', pushJobUpdate))
}

function pushJobUpdate(event: LlmJobUpdateEvent): void {
  if (!isVisibleToCurrentUser(event.userId)) return
  if (event.type === 'progress') broadcast(llmQueue.onLlmChunk, { chunk: event.chunk, jobId: event.jobId })
  broadcast(llmQueue.onLlmQueueEvent, event)
}
