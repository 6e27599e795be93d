/*
 * Gives a page the list of local jobs and tells it when that list has changed. `onChanged` carries
 * no data, so a listener calls `snapshot` again to learn the new state.
 */
import { push, request } from '../../operations'

export type LocalWorkTask =
  | 'summary'
  | 'chapters'
  | 'question'
  | 'translation'
  | 'test'
  | 'polish'
  | 'tidy'
  | 'names'
  | 'decisions'
  | 'check'
  | 'speakers'
  | 'transcribe'
  | 'other'

export interface LocalWorkJob {
  id: string
  kind: 'ai' | 'transcribe'
  task: LocalWorkTask
  subject: string | null
  recordingId: string | null
  state: 'running' | 'waiting'
  startedAt: number | null
  /**
   * Can be null along with `percent`, so a view needs a way to show a job without either.
   */
  estimateMs: number | null
  percent: number | null
  cancellable: boolean
}

export interface LocalWorkSnapshot {
  jobs: LocalWorkJob[]
  waitingForMeeting: boolean
}

export const offlineLocalWork = {
  snapshot: request<() => LocalWorkSnapshot>('offline:local-work:snapshot'),
  onChanged: push.disposer<[]>('offline:local-work:changed'),
}
