/*
 * Has chapters made for a recording and tells how the run goes. The outcome reaches the caller of
 * `generate` as its reply, and listeners through `onComplete`, where the recording's id is joined
 * to it because a listener has not named a recording.
 */
import type { StagingId } from '@shared/ids'
import type { IpcResult } from '@shared/results'
import { push, request } from '../../operations'

export type ChaptersOutcome = IpcResult<{ count: number }, 'NO_MODEL' | 'FAILED' | 'CANCELLED'>

export const offlineChapters = {
  generate: request<(stagingId: StagingId) => ChaptersOutcome>('offline:local-chapters:generate'),
  /** `writesSummary`: a model here writes summaries, and they are not left to cloud AI. */
  status: request<(stagingId: StagingId) => { finishing: boolean; modelReady: boolean; writesSummary?: boolean }>(
    'offline:local-chapters:status',
  ),
  onStart: push.disposer<[run: { clientStagingId: StagingId }]>('offline:local-chapters:start'),
  onComplete: push.disposer<[run: { clientStagingId: StagingId } & ChaptersOutcome]>('offline:local-chapters:complete'),
}
