import { desktop } from '@renderer/lib/desktop'
import type { Unsubscribe } from '@shared/events'
import { create } from 'zustand'

export type ModelDownload = { modelId: string; updatedAt: number } & (
  | { status: 'running'; downloadedBytes: number; totalBytes: number; percent: number }
  | { status: 'failed' }
)

/** The models that are being fetched or could not be, by model id. They belong to the computer, not to a user. */
export const useModelDownloadsStore = create<{ downloads: Record<string, ModelDownload> }>(() => ({ downloads: {} }))

export function followModelDownloads(): Unsubscribe {
  const { models } = desktop.offline
  const subscriptions = [
    models.onProgress((progress) => put({ ...progress, status: 'running', updatedAt: Date.now() })),
    models.onError(({ modelId }) => put({ modelId, status: 'failed', updatedAt: Date.now() })),
    models.onComplete(forget),
    models.onCancelled(forget),
  ]
  return () => {
    for (const unsubscribe of subscriptions) unsubscribe()
  }
}

function put(download: ModelDownload): void {
  useModelDownloadsStore.setState(({ downloads }) => ({ downloads: { ...downloads, [download.modelId]: download } }))
}

function forget({ modelId }: { modelId: string }): void {
  useModelDownloadsStore.setState(({ downloads: { [modelId]: _ended, ...downloads } }) => ({ downloads }))
}
