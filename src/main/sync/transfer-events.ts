/** What the list of transfers shows beside the uploads of `OfflineSyncService`. Each worker emits its own events here. */
import { Emitter } from '@shared/events'
import type { StagingId, UserId } from '@shared/ids'

interface Recording {
  clientStagingId: StagingId
  userId: UserId
}

export interface TransferEvents {
  /** Of a meeting's screen video, which follows its recording. */
  'video-leg-progress': [
    progress: Recording &
      ({ stage: 'compressing'; fraction: number } | { stage: 'uploading'; sentBytes: number; totalBytes: number }),
  ]
  'video-leg-result': [
    result: Recording &
      (
        | { outcome: 'done' }
        /** `waiting` when this counts as no attempt. */
        | { outcome: 'retry'; waiting: boolean }
        /** `withheld`: the person deleted the recording or lowered its level, and needs no notice. */
        | { outcome: 'failed'; code: 'compress_failed' | 'cancelled' | 'withheld' | null }
      ),
  ]
  /** Of the smaller copy of a screen video that is made ahead of its upload. */
  'video-prep': [
    progress: Recording &
      ({ status: 'running'; fraction: number } | { status: 'done' | 'stopped' } | { status: 'failed'; error: string }),
  ]
  /** Of a transcription by the cloud that replaces the one made here. */
  'cloud-check': [
    progress: Recording & {
      name: string | null
      status: 'running' | 'done' | 'failed' | 'cancelled'
      phase: string
      code?: string
      serverTranscriptId: string | null
    },
  ]
}

export const transferEvents = new Emitter<TransferEvents>()
