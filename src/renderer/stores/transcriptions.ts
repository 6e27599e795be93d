import type { OfflineQueueSourcePanel, QueueJobUpdateEvent } from '@bridge/namespaces/offline/hub'
import { desktop } from '@renderer/lib/desktop'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { onSignOutCleanup } from '@renderer/lib/user-keys'
import type { Unsubscribe } from '@shared/events'
import { create } from 'zustand'

export interface TranscriptionJob {
  jobId: string
  status: 'queued' | 'running'
  sourcePanel: OfflineQueueSourcePanel
  displayName: string | null
  /** How many jobs are ahead of it. */
  position: number | null
  percent: number | null
  updatedAt: number
}

/** This page's mirror of the transcriptions that wait or run on this computer, by job id. */
export const useQueueStatusStore = create<{ jobs: Record<string, TranscriptionJob> }>(() => ({ jobs: {} }))

onSignOutCleanup(() => useQueueStatusStore.setState({ jobs: {} }))

export function followTranscriptions(): Unsubscribe {
  return desktop.offline.hub.onJobUpdate((event) => {
    if (event.userId !== getCurrentUserId()) return
    const jobs = { ...useQueueStatusStore.getState().jobs }
    const job = activeJobOf(event)
    if (job) jobs[event.jobId] = job
    else delete jobs[event.jobId]
    useQueueStatusStore.setState({ jobs })
  })
}

function activeJobOf(event: QueueJobUpdateEvent): TranscriptionJob | null {
  const { jobId, sourcePanel, displayName } = event
  const job = { jobId, sourcePanel, displayName, position: null, percent: null, updatedAt: Date.now() }
  switch (event.type) {
    case 'enqueued':
    case 'position-changed':
      return { ...job, status: 'queued', position: event.position }
    case 'started':
      return { ...job, status: 'running' }
    case 'progress':
      return { ...job, status: 'running', percent: event.percent }
    default:
      return null
  }
}
