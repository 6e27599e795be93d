/*
 * Builds the post-processing queue and connects it to the language model, the pages, the work
 * tracker and the notifications. Queued jobs and direct toggle requests both end in `apply`, which
 * picks a model and runs the changes. Status events travel the other way, from the queue to the
 * tracker and then to the windows. Deleting a recording cancels its jobs. The returned service
 * starts the queue after start-up and undoes the registrations when it stops.
 */
import { type PostProcessingStatusEvent, postProcessing } from '@bridge/namespaces/post-processing'
import { type ToggleRequest, type ToggleResult, transcriptToggles } from '@bridge/namespaces/transcript'
import { toggleRequest } from '@bridge/schemas/transcript'
import { getDatabase } from '@main/database/connection'
import { forUser } from '@main/database/for-user'
import { combineStops, type Service } from '@main/lifecycle'
import { showNotification } from '@main/notifications'
import { largestReadyLlm, resolveLocalLlmIdFromSetting } from '@main/offline/enrich/model-choice'
import type { LocalWork } from '@main/offline/jobs/local-work/start'
import type { OfflineLLMQueue } from '@main/offline/llm/queue/queue'
import { onCloudRecordingDeleted } from '@main/offline/recordings/changes'
import type { LocalRecordings } from '@main/offline/recordings/start'
import { applyQwen3TogglesMulti, type ToggleRun } from '@main/offline/text/toggles/apply'
import { okReply } from '@main/replies'
import { serve } from '@main/serve'
import { getCurrentUserId } from '@main/session'
import { getShell } from '@main/shell'
import { mainText } from '@main/strings'
import { bringForward, pickWindowToBringForward } from '@main/window/overlays'
import { broadcast, safeSend } from '@main/window/push'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { localIdsOf } from '@shared/recordings/ids'
import { refusal } from '@shared/results'
import { resolveAudioDurationSeconds } from './estimate'
import { PostProcessingQueue } from './queue'
import { servePostProcessing } from './serve'
import { readToggleRequest } from './toggles-json'

const NO_MODEL = refusal('LLM_FAILED', FAILURE_SENTENCES.languageModelMissing)
const UNREADABLE = refusal('BAD_INPUT', 'The changes that were asked for are not known')

interface PostProcessing extends Service {
  queue: PostProcessingQueue
}

export function startPostProcessing(needs: {
  llmJobs: { queue: OfflineLLMQueue }
  recordings: LocalRecordings
  localWork: LocalWork
}): PostProcessing {
  const db = getDatabase()
  // Shared by the queue and the direct request. Without a usable model it resolves to a refusal
  // and does not throw, so a queued job ends as failed with that sentence.
  const apply = async (run: Omit<ToggleRun, 'db' | 'queue' | 'llmModelId'>, request: ToggleRequest) => {
    // Resolved for each call, so a changed setting counts from the next job on. The largest ready
    // model is only the fallback.
    const llmModelId = resolveLocalLlmIdFromSetting(db) ?? largestReadyLlm(db)
    if (!llmModelId) return NO_MODEL
    return applyQwen3TogglesMulti({ ...run, db, queue: needs.llmJobs.queue, llmModelId }, request)
  }

  const queue = new PostProcessingQueue({
    db,
    resolveAudioDurationSeconds: (userId, transcriptId) => resolveAudioDurationSeconds(db, userId, transcriptId),
    async run({ id, user_id, display_name, ...job }, signal, onProgress) {
      const request = readToggleRequest(job)
      // Comes before `apply`, so stored toggles that can't be read fail the job without a model
      // being looked up.
      if (!request) return UNREADABLE
      const subject = display_name ?? undefined
      // The job id serves as the progress group, and the status listener below uses the same id,
      // as `queueItemId`, to update and end that group in the tracker.
      return apply({ userId: user_id, progressGroup: id, subject, signal, onProgress, mustStore: true }, request)
    },
  })

  const { tracker } = needs.localWork
  const stop = combineStops(
    servePostProcessing(queue),
    serve(transcriptToggles, {
      applyQwen3TogglesMulti: {
        args: [toggleRequest],
        run: okReply<[ToggleRequest], ToggleResult>(
          forUser((_db, userId, request) => apply({ userId, signal: new AbortController().signal }, request)),
          'WRITE_FAILED',
        ),
      },
    }),
    queue.on('status', (event, userId) => {
      // The tracker hears about the jobs of every user, which is why this comes before the user
      // check. A pending job has no progress to note and nothing to end.
      if (event.status === 'running') tracker.noteWorkGroupProgress(event.queueItemId, event.progressPct)
      else if (event.status !== 'pending') tracker.endWorkGroup(event.queueItemId)
      // The queue may be working on a job of someone who is no longer signed in; its events and
      // notifications must not reach the current user.
      if (userId !== getCurrentUserId()) return
      broadcast(postProcessing.onStatus, event)
      notifyOfEnd(event)
    }),
    needs.recordings.events.on('deleting', ({ user_id, client_staging_id: id }) =>
      queue.cancelJobsOfRecording(user_id, [id, ...localIdsOf(id)]),
    ),
    onCloudRecordingDeleted((userId, transcriptId) => queue.cancelJobsOfRecording(userId, [transcriptId])),
    () => queue.dispose(),
  )
  // Jobs left waiting by an earlier process begin with `start`, so they hold off until start-up is
  // over.
  return { queue, afterStartUp: () => queue.start(), stop }
}

/** The notification of a job that ended, which leads back to its transcript. */
function notifyOfEnd(event: PostProcessingStatusEvent): void {
  // Cancelled jobs end without a notification, as do the pending and running events that also pass
  // through here.
  if (event.status !== 'completed' && event.status !== 'failed') return
  // A target language marks the job as a translation, which changes the title on success; a
  // failure has one title for both kinds.
  const readyTitle = event.targetLanguage ? 'translationReadyTitle' : 'transcriptChangedTitle'
  const title = mainText(event.status === 'completed' ? readyTitle : 'transcriptNotChangedTitle')
  // The invitation to click appears only where the shell supports clicks, and only for a job
  // without a display name, which otherwise takes its place.
  const invitation = getShell().supports('notification-clicks') ? mainText('clickToOpenTranscript') : ''
  showNotification(title, event.displayName || invitation, {}, () => openTranscript(event))
}

function openTranscript({ queueItemId, transcriptId, targetLanguage }: PostProcessingStatusEvent): void {
  const { windows } = getShell()
  const window = pickWindowToBringForward(windows.focused(), windows.all())
  // With no window to bring forward, the click has no effect.
  if (!window) return
  bringForward(window)
  safeSend(window, postProcessing.onNotificationClicked, { queueItemId, transcriptId, targetLanguage })
}
