/** Uploads of picked files. Only the page that was given a file can read it, so its upload ends with that page. */
import { isLockHeld, withLock } from '@renderer/lib/locks'
import { useUploadStore } from './store'

/** The `error` of an upload whose page is gone. */
export const PAGE_GONE = 'The page that sent this file was closed'

const lockOf = (id: string) => `file-upload:${id}`

/** Tells the other windows that this upload, whose item is added meanwhile, is being sent. */
export function whileSendingFile<Result>(id: string, send: () => Promise<Result>): Promise<Result> {
  return withLock(lockOf(id), send)
}

/** Otherwise they would wait in the queue for ever. */
export async function failAbandonedFiles(): Promise<void> {
  const { queue, updateItem, syncUpdateToDb } = useUploadStore.getState()
  for (const { id, kind, status } of queue) {
    const isOpen = kind === 'file' && (status === 'uploading' || status === 'pending')
    if (!isOpen || (await isLockHeld(lockOf(id)))) continue
    const abandoned = { status: 'failed', error: PAGE_GONE } as const
    updateItem(id, abandoned)
    await syncUpdateToDb(id, abandoned).catch((error: unknown) => {
      console.warn(`[UploadStore] the end of ${id} could not be stored:`, error)
    })
  }
}
