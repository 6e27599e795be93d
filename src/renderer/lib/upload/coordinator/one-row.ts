/** One recording has one upload in the queue, however often it was sent. */
import { isCoordinatorUpload, mediaSentFor, type UploadQueueItem } from '../queue-item'

export function uploadsOfRecording(queue: readonly UploadQueueItem[], sessionId: string): UploadQueueItem[] {
  return queue.filter((item) => item.sessionId === sessionId && isCoordinatorUpload(item))
}

/** Another try goes on from the one that came furthest. Null when none has failed. */
export function pickFailedRowToReuse(queue: readonly UploadQueueItem[], sessionId: string): UploadQueueItem | null {
  const failed = uploadsOfRecording(queue, sessionId).filter(({ status }) => status === 'failed')
  const byProgress = (a: UploadQueueItem, b: UploadQueueItem) =>
    mediaSentFor(b).length - mediaSentFor(a).length || b.updatedAt - a.updatedAt
  return failed.toSorted(byProgress)[0] ?? null
}

export function failedRowsSupersededBy(queue: readonly UploadQueueItem[], sessionId: string, keptId: string): string[] {
  const superseded = uploadsOfRecording(queue, sessionId).filter((row) => row.status === 'failed' && row.id !== keptId)
  return superseded.map(({ id }) => id)
}

/** The failed rows of all recordings that have another one to go on from. */
export function staleFailedRowIds(queue: readonly UploadQueueItem[]): string[] {
  const sessionIds = new Set(queue.map(({ sessionId }) => sessionId))
  return [...sessionIds].flatMap((sessionId) => {
    const live = uploadsOfRecording(queue, sessionId).find(({ status }) => status !== 'failed')
    const kept = live ?? pickFailedRowToReuse(queue, sessionId)
    return kept ? failedRowsSupersededBy(queue, sessionId, kept.id) : []
  })
}
