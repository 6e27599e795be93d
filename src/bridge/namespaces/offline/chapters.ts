import type { StagingId } from '@shared/ids'
import { planned, push } from '../../operations'

export type ChaptersOutcome = { ok: true; count: number } | { ok: false; code: string; error: string }

export const offlineChapters = {
  generate: planned.request<(stagingId: StagingId) => ChaptersOutcome>('offline:local-chapters:generate'),
  status: planned.request<(stagingId: StagingId) => { finishing: boolean; modelReady: boolean }>(
    'offline:local-chapters:status',
  ),
  onStart: push.disposer<[run: { clientStagingId: StagingId }]>('offline:local-chapters:start'),
  onComplete: push.disposer<[run: { clientStagingId: StagingId } & ChaptersOutcome]>('offline:local-chapters:complete'),
}
