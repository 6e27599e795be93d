/** This page's mirror of the model files on this computer, and of their downloads. */
import { desktop, isUnserved, logFailure } from '@renderer/lib/desktop'
import { errorMessage } from '@shared/errors'
import {
  isDownloadUnderWay,
  type ModelDownloadProgress,
  type ModelDownloadQueue,
  type OfflineModelStateRow,
} from '@shared/models/model-state'
import { useEffect } from 'react'
import { create } from 'zustand'

export interface ModelStates extends ModelDownloadQueue {
  /** By model id, smallest model first. */
  states: Record<string, OfflineModelStateRow>
  /** The latest event of each running download. */
  progress: Record<string, ModelDownloadProgress>
}

export type ModelStatus = 'available' | 'queued' | 'downloading' | 'ready' | 'failed'

type DownloadOutcome = { outcome: 'complete' | 'cancelled' } | { outcome: 'error'; error: string }

export const useModelStatesStore = create<ModelStates & { loaded: boolean; bridgeAvailable: boolean }>(() => ({
  states: {},
  progress: {},
  queue: [],
  active: null,
  loaded: false,
  bridgeAvailable: false,
}))

const { models } = desktop.offline

export function useModelStates() {
  useEffect(() => void refreshModelStates(), [])
  return useModelStatesStore()
}

/** Smallest first. */
export function readyModelIds(states: ModelStates['states']): string[] {
  return Object.keys(states).filter((modelId) => states[modelId]?.state === 'ready')
}

export function statusOf(modelId: string, { states, queue, active }: Omit<ModelStates, 'progress'>): ModelStatus {
  const state = states[modelId]?.state
  if (queue.includes(modelId)) return 'queued'
  if (state === 'ready') return 'ready'
  // A download becomes the active one before its row says so.
  if (isDownloadUnderWay(state) || active === modelId) return 'downloading'
  return state === 'failed' ? 'failed' : 'available'
}

/** Null until the download's size is known. */
export function percentOf(modelId: string, { states, progress }: Pick<ModelStates, 'states' | 'progress'>) {
  const event = progress[modelId]
  const row = states[modelId]
  if (event && event.totalBytes > 0) return wholePercent(event.percent)
  if (!row?.total_bytes || row.downloaded_bytes === null) return null
  return wholePercent((100 * row.downloaded_bytes) / row.total_bytes)
}

export function wholePercent(percent: number | null): number | null {
  return percent !== null && Number.isFinite(percent) ? Math.min(Math.max(Math.round(percent), 0), 100) : null
}

/** Reads the rows, and follows them from the first call on. Never rejects: unreadable rows are no rows. */
export async function refreshModelStates(): Promise<void> {
  follow()
  const queue = await models.getQueue().catch(() => [])
  await readRows({ queue })
}

/** Downloads one model, or waits for its turn and its end. A download that was cut continues where it stopped. */
export function downloadModel(modelId: string): Promise<DownloadOutcome> {
  return new Promise((resolve) => {
    let wasListed = false
    const subscriptions = [
      models.onComplete((model) => model.modelId === modelId && end({ outcome: 'complete' })),
      models.onCancelled((model) => model.modelId === modelId && end({ outcome: 'cancelled' })),
      models.onError(({ modelId: failed, error }) => failed === modelId && end({ outcome: 'error', error })),
      // One that is taken out of the queue has no outcome of its own.
      models.onQueueUpdated(({ queue, active }) => {
        if (active === modelId || queue.includes(modelId)) wasListed = true
        else if (wasListed) end({ outcome: 'cancelled' })
      }),
    ]
    models.startDownload({ modelId }).catch((error) => end({ outcome: 'error', error: errorMessage(error) }))

    function end(outcome: DownloadOutcome) {
      for (const unsubscribe of subscriptions) unsubscribe()
      resolve(outcome)
    }
  })
}

/** Ends these downloads, whether they wait or run. */
export async function cancelDownloads(modelIds: readonly string[]): Promise<void> {
  const failed = logFailure('[Models] download not cancelled:')
  // The waiting ones first, or each would start as the one before it ends.
  await Promise.all(modelIds.map((modelId) => models.removeFromQueue({ modelId }).catch(failed)))
  await Promise.all(modelIds.map((modelId) => models.cancelDownload({ modelId }).catch(failed)))
}

let isFollowing = false

function follow(): void {
  if (isFollowing) return
  isFollowing = true
  models.onProgress((event) => {
    const { states, progress } = useModelStatesStore.getState()
    useModelStatesStore.setState({ progress: { ...progress, [event.modelId]: event } })
    if (!isDownloadUnderWay(states[event.modelId]?.state) || event.percent >= 100) void readRows()
  })
  models.onQueueUpdated((downloads) => void readRows(downloads))
  for (const onEnd of [models.onComplete, models.onError, models.onCancelled]) onEnd(() => void readRows())
}

/** The queue changes together with the rows, so that no model shows an old state in between. */
async function readRows(downloads?: Partial<ModelDownloadQueue>): Promise<void> {
  let bridgeAvailable = true
  const rows = await models.listStates().catch((error) => {
    bridgeAvailable = !isUnserved(error)
    return logFailure('[Models] states not read:')(error)
  })
  const states = Object.fromEntries((rows ?? []).map((row) => [row.model_id, row]))
  const running = Object.entries(useModelStatesStore.getState().progress).filter(([modelId]) =>
    isDownloadUnderWay(states[modelId]?.state),
  )
  const progress = Object.fromEntries(running)
  useModelStatesStore.setState({ ...downloads, states, progress, bridgeAvailable, loaded: true })
}
