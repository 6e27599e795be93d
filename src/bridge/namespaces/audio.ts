import { adapted, planned, push, removeListeners, request } from '../operations'

export interface OrphanWav {
  sessionId: string
  filePath: string
  fileSizeBytes: number
  estimatedDurationSec: number
  createdAt: string
  state: 'active' | 'completed'
}

const onExtractProgress = push.additive<[progress: { jobId: string; percent: number }]>('audio:extract-progress')

export const audio = {
  startWriter: planned.request('audio:start-writer'),
  writeChunk: planned.request('audio:write-chunk'),
  finalizeWriter: planned.request('audio:finalize-writer'),
  recoverForSession: planned.request('audio:recover-for-session'),
  scanOrphans: planned.request<() => OrphanWav[]>('audio:scan-orphans'),
  getOrphanWav: planned.request('audio:get-orphan-wav'),
  repairOrphanWav: planned.request('audio:repair-orphan-wav'),
  discardOrphan: planned.request('audio:discard-orphan'),
  discardBySession: planned.request('audio:discard-by-session'),
  cleanupCompletedWav: planned.request('audio:cleanup-completed-wav'),
  markDiscardPending: planned.request('audio:mark-discard-pending'),
  clearDiscardPending: planned.request('audio:clear-discard-pending'),
  extract: planned.request('audio:extract'),
  onExtractProgress,
  removeExtractProgressListener: removeListeners(onExtractProgress),
  readExtractedAudio: planned.request('audio:read-extracted'),
  cleanupExtract: planned.request('audio:cleanup-extract'),
  cancelExtract: planned.request('audio:cancel-extract'),
  hashFile: planned.request('audio:hash-file'),
  getPathForFile: adapted(
    request<(fileName: string) => string>('audio:get-path-for-file'),
    (call, page) => (file: object) => call(page.nameFile(file)),
  ),
  getBackupStatus: planned.request('audio:get-backup-status'),
  getLoopbackInitState: planned.request('audio:get-loopback-init-state'),
  restoreDisplayMediaHandler: planned.request('audio:restore-display-media-handler'),
}
