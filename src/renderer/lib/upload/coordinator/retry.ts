import { isCoordinatorUpload, type UploadPhase, type UploadQueueItem } from '../queue-item'
import { useUploadStore } from '../store'
import { failedRowsSupersededBy, uploadsOfRecording } from './one-row'

/** Has a failed upload go on from where it ended. May be called in any window. */
export async function retryUpload(id: string): Promise<void> {
  const { queue, removeItem, updateItem, syncUpdateToDb } = useUploadStore.getState()
  const row = queue.find((item) => item.id === id)
  if (!row || !isCoordinatorUpload(row)) return

  const live = uploadsOfRecording(queue, row.sessionId).find(({ status }) => status !== 'failed')
  if (live) {
    // Also when this row itself is on its way again: a second press changes nothing.
    if (live.id !== id) removeItem(id)
    return
  }
  for (const staleId of failedRowsSupersededBy(queue, row.sessionId, id)) removeItem(staleId)

  const again = { status: 'pending', error: null, retryCount: 0, progress: 0, nextAttemptAt: 0 } as const
  const updates = { ...again, phase: phaseToResume(row) }
  await syncUpdateToDb(id, updates)
  updateItem(id, updates)
}

function phaseToResume(row: UploadQueueItem): UploadPhase {
  if (row.phase === 'transcription' && (row.videoMediaId ?? row.videoPendingMediaId)) return 'transcription'
  if (row.videoMediaId) return 'screenshots'
  return row.audioMediaId ? 'video' : 'audio'
}
