import type { StagingId } from '@shared/ids'
import type { IpcResult } from '@shared/results'
import type { Seconds } from '@shared/time/durations'
import type * as z from 'zod'
import { push, request } from '../../operations'
import type * as schemas from '../../schemas/editing'

/** Why a recording can't be trimmed on this computer now. With `NOT_LOCAL` the cloud trims it. */
export type TrimBlock = 'NOT_LOCAL' | 'PROCESSING' | 'SYNCING' | 'NOT_SAVED' | 'BUSY'

export interface TrimStatus {
  blocked: TrimBlock | null
  /** The way back to the uncut recording, in milliseconds since 1970. */
  undo: { savedAt: number; expiresAt: number } | null
}

export interface TrimOptions {
  durationSec: Seconds
  /** When the last word ends. Null for a recording without speech. */
  lastSpeechSec: Seconds | null
  hasVideo: boolean
}

export const offlineTrim = {
  /** Null when this computer has no such recording of the user's. */
  status: request<(clientStagingId: StagingId) => TrimStatus | null>('offline:trim:status'),
  options:
    request<(clientStagingId: StagingId) => IpcResult<TrimOptions, TrimBlock | 'NO_MEDIA'>>('offline:trim:options'),
  /** Keeps what lies between the two times, in seconds. Replies when the recording is cut. */
  run: request<(trim: z.infer<typeof schemas.trim>) => IpcResult<unknown, TrimBlock | 'NO_MEDIA' | 'CUT_FAILED'>>(
    'offline:trim:run',
  ),
  /** Back to the recording as it was before its first trim. */
  undo: request<(clientStagingId: StagingId) => IpcResult<unknown, TrimBlock | 'NOTHING'>>('offline:trim:undo'),
  /** To the page that asked for the trim. */
  onProgress: push.disposer<[progress: { clientStagingId: StagingId; percent: number }]>('offline:trim:progress'),
}
