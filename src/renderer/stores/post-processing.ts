import type { PostProcessingStatusEvent } from '@bridge/namespaces/post-processing'
import { desktop } from '@renderer/lib/desktop'
import { onSignOutCleanup } from '@renderer/lib/user-keys'
import type { Unsubscribe } from '@shared/events'
import { create } from 'zustand'

export interface PostProcessingItem extends PostProcessingStatusEvent {
  completedAt: number | null
}

/** This page's mirror of the post-processing queue, in the queue's order. A cancelled job leaves it. */
export const usePostProcessingStore = create<{ items: PostProcessingItem[] }>(() => ({ items: [] }))

onSignOutCleanup(() => usePostProcessingStore.setState({ items: [] }))

export function followPostProcessing(): Unsubscribe {
  return desktop.postProcessing.onStatus((event) => {
    const item = { ...event, completedAt: ['completed', 'failed'].includes(event.status) ? Date.now() : null }
    usePostProcessingStore.setState(({ items }) => {
      const index = items.findIndex(({ queueItemId }) => queueItemId === event.queueItemId)
      const next = index < 0 ? [...items, item] : items.with(index, item)
      return { items: next.filter(({ status }) => status !== 'cancelled') }
    })
  })
}
