import type { SyncQueueSnapshot } from '@bridge/namespaces/offline/sync'
import { desktop, isUnserved } from '@renderer/lib/desktop'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { create } from 'zustand'

interface SyncQueueState extends Required<SyncQueueSnapshot> {
  statusChangedAt: number
  setSnapshot(snapshot: SyncQueueSnapshot): void
}

/** This page's mirror of what waits to go to the cloud. */
export const useSyncQueueStore = create<SyncQueueState>((set) => ({
  status: 'idle',
  online: true,
  activeCount: 0,
  failedCount: 0,
  localOnlyFailedCount: 0,
  displayCount: 0,
  lastFailedAtMs: null,
  transfers: [],
  bulk: null,
  statusChangedAt: 0,
  setSnapshot: ({ transfers = [], bulk = null, ...queue }) =>
    set(({ status, statusChangedAt }) => ({
      ...queue,
      transfers,
      bulk,
      statusChangedAt: queue.status === status ? statusChangedAt : Date.now(),
    })),
}))

onSignOutCleanup(() => useSyncQueueStore.setState(useSyncQueueStore.getInitialState()))

/** May be called again for the next user: a page has one such listener, and a new one replaces it. */
export async function initSyncQueueListener(): Promise<void> {
  const { setSnapshot } = useSyncQueueStore.getState()
  const userId = getCurrentUserId()
  desktop.offline.sync.onQueueStateChange(setSnapshot)
  try {
    const snapshot = await desktop.offline.sync.getQueueState()
    if (getCurrentUserId() === userId) setSnapshot(snapshot)
  } catch (error) {
    if (!isUnserved(error)) console.warn('[sync-queue-store] getQueueState seed failed:', error)
  }
}
