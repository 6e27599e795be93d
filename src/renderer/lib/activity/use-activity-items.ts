/*
 * Gathers the state of all the stores that know of work and derives the activity rows from it on
 * each render. Since some of that state changes without an event, a timer forces renders, each
 * second while something records or transcribes and each minute otherwise. Dismissed ids travel
 * into the derivation, and an effect afterwards lifts the dismissal of work that runs again. The
 * callbacks are made once and reach the current navigation through a ref.
 */
import { useModelDownloadsStore } from '@renderer/lib/local-mode/model-downloads'
import { useQueueStatusStore } from '@renderer/lib/local-mode/transcriptions'
import { useGoTo } from '@renderer/lib/navigation/use-go-to'
import { usePostProcessingStore } from '@renderer/lib/post-processing/store'
import { useRecordingState } from '@renderer/lib/recording/use-recording-state'
import { useRecoverableCount } from '@renderer/lib/recovery/count'
import { useMeetingSaves } from '@renderer/lib/recovery/use-meeting-saves'
import { useSyncQueueStore } from '@renderer/lib/sync/queue-store'
import { useUpdateStore } from '@renderer/lib/updates/store'
import { getUploadItemLabel } from '@renderer/lib/upload/labels'
import { useUploadStore } from '@renderer/lib/upload/store'
import { useNow } from '@renderer/lib/use-now'
import { MINUTE, SECOND } from '@shared/time/durations'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { type ActivityCallbacks, createActivityCallbacks } from './callbacks'
import { deriveItems } from './derive-items'
import { dismissItem, showAgain, useDismissedActivityStore } from './dismissed-store'
import { type ActivityItem, isFinished } from './items'
import { useLinkImportWork } from './link-import'

/** The rows for all the work that runs, waits or has just ended. */
export function useActivityItems(): { items: ActivityItem[]; dismissItem(id: string): void } {
  const { kind, paused = false, startedAt, pausedAt, pausedMs = 0 } = useRecordingState()
  const transcriptionJobs = Object.values(useQueueStatusStore(({ jobs }) => jobs))
  const sync = useSyncQueueStore()
  const dismissedIds = new Set(useDismissedActivityStore(({ dismissals }) => dismissals).keys())

  // A clock moves, and a job falls silent, without any event.
  useNow(kind !== 'none' || transcriptionJobs.length > 0 ? SECOND : MINUTE)
  const now = Date.now()
  // During a pause the time stands still at pausedAt, and earlier pauses are taken off. Started at
  // 0, paused at 60,000 with 10,000 paused before, it gives 50,000 ms.
  const recordedMs = startedAt === undefined ? 0 : (pausedAt ?? now) - startedAt - pausedMs

  // Several fields call hooks right inside this object, so it must be built on every render and in
  // the same order, with no early return above it.
  const items = deriveItems({
    recording: kind === 'none' ? null : { kind, paused, durationSec: recordedMs / SECOND },
    saves: useMeetingSaves(),
    transcriptionJobs,
    postProcessing: usePostProcessingStore((queue) => queue.items),
    linkImport: useLinkImportWork(({ work }) => work),
    uploads: useUploadStore(({ queue }) => queue).map((item) => ({ ...item, phaseLabel: getUploadItemLabel(item) })),
    cloudSyncs: sync.transfers,
    bulkCloudSync: sync.bulk,
    sync: {
      status: sync.status,
      online: sync.online,
      displayCount: sync.displayCount,
      updatedAt: sync.lastFailedAtMs ?? sync.statusChangedAt,
    },
    modelDownloads: Object.values(useModelDownloadsStore(({ downloads }) => downloads)),
    update: useUpdateStore(),
    recovery: { count: useRecoverableCount() },
    actions: { ...useCallbacks(), dismissedIds, dismissItem },
    now,
  })
  useEffect(() => {
    // A retried job can keep its id, as post-processing does. Without this its old dismissal would
    // also cover the new outcome.
    const runAgain = items.filter((item) => !isFinished(item) && dismissedIds.has(item.id))
    // The effect has no dependency list and runs after every render. The length test keeps it from
    // writing to the store each time, which could start render after render.
    if (runAgain.length > 0) showAgain(runAgain.map(({ id }) => id))
  })
  return { items, dismissItem }
}

/** Made once: a row that is not redrawn keeps the callbacks it has. */
function useCallbacks(): ActivityCallbacks {
  const goTo = useGoTo()
  const latest = useRef(goTo)
  // The layout effect refreshes the ref before the browser paints, so a click on a new frame
  // already uses the newest goTo.
  useLayoutEffect(() => {
    latest.current = goTo
  })
  // The function given to useState runs for the first render only, and later renders get the same
  // object. The path goes through the ref, because capturing goTo itself would fix the first one
  // for good.
  return useState(() => createActivityCallbacks((path) => latest.current(path)))[0]
}
