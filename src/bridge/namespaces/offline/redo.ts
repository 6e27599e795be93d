import type { StagingId } from '@shared/ids'
import type { IpcResult } from '@shared/results'
import type * as z from 'zod'
import { push, request } from '../../operations'
import type * as schemas from '../../schemas/editing'

export type RedoKind = 'speakers' | 'transcript'
export type RedoBackupKind = RedoKind | 'summary'

/** A redo that is `queued` waits for another one, or for a meeting that records on this computer. */
export interface RedoStatus {
  running: RedoKind | null
  state: 'queued' | 'running' | null
  /** What `undo` would bring back. */
  undo: { kind: RedoBackupKind; savedAt: number } | null
  /** Only the summary of such a recording can be redone here. */
  inCloud: boolean
  /** Much of its text is as it was heard live. */
  isUnchecked: boolean
}

/** Each redo that was accepted ends in `done` or `failed`. A finished undo sends `done` too. */
export interface RedoEvent {
  clientStagingId: StagingId
  kind: RedoKind | 'undo'
  state: 'queued' | 'running' | 'failed' | 'done'
  error?: string
  /** What pages tell the failures apart by. */
  code?: string
}

type Refusal = 'NOT_LOCAL'
type RedoRefusal = Refusal | 'IN_CLOUD' | 'NO_AUDIO' | 'NO_TRANSCRIPT' | 'NO_MODEL'

export const offlineRedo = {
  /** Replies once the redo is queued; `onChanged` tells the rest. */
  speakers:
    request<(redo: z.infer<typeof schemas.speakersRedo>) => IpcResult<unknown, RedoRefusal>>('offline:redo:speakers'),
  transcript:
    request<(redo: z.infer<typeof schemas.transcriptRedo>) => IpcResult<unknown, RedoRefusal>>(
      'offline:redo:transcript',
    ),
  status: request<(clientStagingId: StagingId) => RedoStatus>('offline:redo:status'),
  undo: request<(clientStagingId: StagingId) => IpcResult<{ kind: RedoBackupKind }, Refusal | 'NOTHING'>>(
    'offline:redo:undo',
  ),
  /** Call it before `rerunAutoEnrich`: refuses while the recording is being changed. `undo` brings the earlier summary back. */
  prepareSummary: request<(clientStagingId: StagingId) => IpcResult<unknown, Refusal>>('offline:redo:prepare-summary'),
  onChanged: push.disposer<[event: RedoEvent]>('offline:redo:changed'),
}
