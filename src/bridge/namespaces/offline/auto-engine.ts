import type { AutoEngineStatus, TranscriptionEngineChoice } from '@shared/models/auto-engine'
import { request } from '../../operations'

export const offlineAutoEngine = {
  status: request<() => AutoEngineStatus>('offline:auto-engine:status'),
  /** Starts the downloads that are missing, and returns without waiting for them. */
  prepare: request<() => AutoEngineStatus>('offline:auto-engine:prepare'),
  set: request<(choice: TranscriptionEngineChoice) => AutoEngineStatus>('offline:auto-engine:set'),
}
