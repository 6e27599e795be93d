import { offlineLocalWork } from '@bridge/namespaces/offline/local-work'
import { forUser } from '@main/database/for-user'
import { combineStops, type Service } from '@main/lifecycle'
import type { LocalTranscriptionActivity } from '@main/offline/activity/activity'
import type { OfflineLLMQueue } from '@main/offline/llm/queue/queue'
import { valueOr } from '@main/replies'
import { serve } from '@main/serve'
import { broadcast } from '@main/window/push'
import { buildLocalWorkSnapshot, EMPTY_LOCAL_WORK } from './snapshot'
import { LocalWorkTracker } from './tracker'

export interface LocalWork extends Service {
  tracker: LocalWorkTracker
  stop(): void
}

export function startLocalWork(needs: {
  activity: LocalTranscriptionActivity
  llmJobs: { queue: OfflineLLMQueue }
}): LocalWork {
  const { activity, llmJobs } = needs
  const tracker = new LocalWorkTracker(() => broadcast(offlineLocalWork.onChanged))
  const stop = combineStops(
    serve(offlineLocalWork, {
      snapshot: valueOr(
        EMPTY_LOCAL_WORK,
        forUser((db, userId) =>
          buildLocalWorkSnapshot({ db, tracker, userId, now: Date.now() }, activity.isLiveLocalTranscriptionActive()),
        ),
      ),
    }),
    llmJobs.queue.on('job-update', (event) => tracker.noteLlmQueueEvent(event)),
    llmJobs.queue.on('parts-progress', (jobId, percent) => tracker.noteAiJobPercent(jobId, percent)),
    () => tracker.stop(),
  )
  return { tracker, stop }
}
