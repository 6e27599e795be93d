/** What the buttons of the activity centre do. Each asks the owner of the work, whose result arrives as new state. */

import type { OfflineQueueSourcePanel } from '@bridge/namespaces/offline/hub'
import type { RecordingKind } from '@bridge/namespaces/recording'
import { desktop } from '@renderer/lib/desktop'
import { explainError } from '@renderer/lib/errors'
import { getT } from '@renderer/lib/i18n'
import { cancelTranscription } from '@renderer/lib/local-mode/transcriptions'
import { openTranscribePanel, TRANSCRIBE_TABS } from '@renderer/lib/navigation/hubs'
import { LOCAL_MODE_SETTINGS } from '@renderer/lib/navigation/paths'
import { PLACES } from '@renderer/lib/navigation/places'
import { notify } from '@renderer/lib/notify'
import { cancelPostProcessing, retryPostProcessing } from '@renderer/lib/post-processing/queue'
import type { PostProcessingItem } from '@renderer/lib/post-processing/store'
import { requestStopCloudSync, retryCloudSync } from '@renderer/lib/sync/requests'
import { useUpdateStore } from '@renderer/lib/updates/store'
import { retryUpload } from '@renderer/lib/upload/coordinator/retry'
import { cancelUpload } from '@renderer/lib/upload/store'
import type { StagingId } from '@shared/ids'
import { isRecord } from '@shared/json'
import { findPostProcessingTarget } from './post-processing-target'
import { resolveRecordingReopen } from './recording-reopen'
import { activityWords } from './words'

/**
 * Derived from the function, so a new callback is part of the type at once.
 */
export type ActivityCallbacks = ReturnType<typeof createActivityCallbacks>

/**
 * Some of their methods are handed on below as bare functions, without the object they belong to.
 */
const { queue, models, cloudImprove } = desktop.offline

type VideoLegAction = Parameters<typeof queue.videoLegControl>[0]['action']

/**
 * The caller supplies `navigate`, so nothing here depends on a router and a test can pass a mock.
 */
export function createActivityCallbacks(navigate: (path: string) => void) {
  // Read once and without subscribing: these are actions, not values that change on screen.
  const { installUpdate, checkForUpdates, dismiss: dismissUpdate } = useUpdateStore.getState()
  return {
    navigate,
    installUpdate,
    checkForUpdates,
    dismissUpdate,
    retryCloudSync,
    stopCloudSync: requestStopCloudSync,
    cancelUpload: withFailureToast(cancelUpload),
    retryUpload: withFailureToast(retryUpload),
    cancelTranscription: withFailureToast(cancelTranscription),
    cancelPostProcessing: withFailureToast(cancelPostProcessing),
    retryPostProcessing: withFailureToast(retryPostProcessing),
    cancelCloudCheck: withFailureToast(cloudImprove.cancel),
    bulkCloudSync: withFailureToast(queue.bulkSyncControl),
    videoLegControl: withFailureToast((clientStagingId: StagingId, action: VideoLegAction) =>
      queue.videoLegControl({ clientStagingId, action }),
    ),
    cancelModelDownload: withFailureToast((modelId: string) => models.cancelDownload({ modelId })),
    retryModelDownload: withFailureToast((modelId: string) => models.startDownload({ modelId })),

    async focusRecording(kind: RecordingKind) {
      const { navTarget, usesPanel } = resolveRecordingReopen(kind)
      // A panel that cannot be reached counts like one that did not take the focus: both lead to
      // the page instead, so the button has an effect either way.
      const panel = usesPanel ? await desktop.notes.focusPanel().catch(() => null) : null
      if (!panel?.focused) navigate(navTarget)
    },

    // A job without a known panel is treated as an upload.
    openSourcePanel: (panel?: OfflineQueueSourcePanel | null) => openSourcePanel(panel ?? 'upload', navigate),

    async openPostProcessingTranscript(job: PostProcessingItem) {
      // The second argument tells the lookup whether the job has finished successfully.
      navigate(await findPostProcessingTarget(job, job.status === 'completed'))
    },
  }
}

/** Goes to where a transcription was started. */
export function openSourcePanel(panel: OfflineQueueSourcePanel, navigate: (path: string) => void): void {
  // Searching the list, rather than testing membership, also narrows the type to a tab. For
  // example, `upload` is found and opens its tab, while `screen-recording` is not and goes to the
  // list of all transcripts.
  const tab = TRANSCRIBE_TABS.find((each) => each === panel)
  if (tab) openTranscribePanel(tab, navigate)
  else navigate(panel === 'screen-recording' ? PLACES.all.href : LOCAL_MODE_SETTINGS)
}

/** A refused request changes no state, so without a toast the button would seem dead. */
function withFailureToast<Args extends unknown[]>(request: (...args: Args) => Promise<unknown>) {
  // Serves both kinds of failure: the `error` of a reply and the reason of a rejected promise.
  const showFailure = (failure: unknown) => {
    console.warn('[Activity] a request failed:', failure)
    notify('error', getT(activityWords).t('activityActionFailed'), {
      id: 'activity-action',
      body: explainError(failure),
    })
  }
  // Returns nothing, so a button can call it without handling a promise; the outcome is dealt with
  // here.
  return (...args: Args): void => {
    // A request can fail in two ways: it rejects, or it resolves with `ok: false`. `{ ok: false,
    // error }` shows the toast, while `{ ok: true }`, undefined or a reply without `ok` passes
    // silently. The strict comparison matters, because not every request has to answer with `ok`.
    request(...args).then((reply) => isRecord(reply) && reply.ok === false && showFailure(reply.error), showFailure)
  }
}
