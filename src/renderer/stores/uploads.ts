import type { UploadQueueRow } from '@bridge/namespaces/upload-queue'
import { desktop } from '@renderer/lib/desktop'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { onSignOutCleanup } from '@renderer/lib/user-keys'
import { create } from 'zustand'

export interface UploadQueueItem extends Pick<UploadQueueRow, 'id' | 'status' | 'phase'> {
  updatedAt: number
}

/** The page's uploads, in the queue's order. */
export const useUploadStore = create<{ items: UploadQueueItem[] }>(() => ({ items: [] }))

onSignOutCleanup(() => useUploadStore.setState({ items: [] }))

/** Reads the signed-in user's uploads from the stored queue. Never rejects. */
export async function loadUploads(): Promise<void> {
  const userId = getCurrentUserId()
  try {
    const rows = await desktop.uploadQueue.getAll()
    const items = rows.map(({ id, status, phase, updated_at }) => ({ id, status, phase, updatedAt: updated_at }))
    if (getCurrentUserId() === userId) useUploadStore.setState({ items })
  } catch (error) {
    console.warn('[Uploads] the queue could not be read:', error)
  }
}
