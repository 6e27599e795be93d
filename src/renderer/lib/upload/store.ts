import type { UploadQueueRow } from '@bridge/namespaces/upload-queue'
import { desktop, isUnserved } from '@renderer/lib/desktop'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { channelToOtherWindows } from '@renderer/lib/session/other-windows'
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import type { Unsubscribe } from '@shared/events'
import { create } from 'zustand'

export const CANCELLED_BY_USER = 'Cancelled by user'

type SameInRow = 'id' | 'status' | 'phase' | 'progress' | 'error' | 'kind'

export interface UploadQueueItem extends Pick<UploadQueueRow, SameInRow> {
  sessionId: string
  friendlyName: string
  createdAt: number
  updatedAt: number
}

/** The user's uploads in the queue's order: a mirror of the stored queue. */
export const useUploadStore = create<{ queue: UploadQueueItem[] }>(() => ({ queue: [] }))

onSignOutCleanup(() => useUploadStore.setState({ queue: [] }))

const otherWindows = channelToOtherWindows<'changed'>('quorvel-uploads')

export function followUploads(): Unsubscribe {
  return otherWindows.listen(loadUploads)
}

/** Never rejects. */
export async function loadUploads(): Promise<void> {
  const userId = getCurrentUserId()
  try {
    const rows = await desktop.uploadQueue.getAll()
    if (getCurrentUserId() === userId) useUploadStore.setState({ queue: rows.map(rowToItem) })
  } catch (error) {
    if (!isUnserved(error)) console.warn('[UploadStore] the queue could not be read:', error)
  }
}

/** The upload stays in the queue as a failed one, so that it can be tried again. */
export function cancelUpload(id: string): Promise<void> {
  return changeUpload(id, { status: 'failed', error: CANCELLED_BY_USER })
}

export function retryUpload(id: string): Promise<void> {
  return changeUpload(id, { status: 'pending', progress: 0, error: null, retry_count: 0, next_attempt_at: 0 })
}

async function changeUpload(id: string, changes: Partial<UploadQueueRow>): Promise<void> {
  await desktop.uploadQueue.update(id, changes)
  otherWindows.broadcast('changed')
  await loadUploads()
}

function rowToItem({ id, status, phase, progress, error, kind, ...row }: UploadQueueRow): UploadQueueItem {
  return {
    id,
    status,
    phase,
    progress,
    error,
    kind,
    sessionId: row.session_id,
    friendlyName: row.friendly_name,
    createdAt: row.created_at,
    updatedAt: row.updated_at,
  }
}
