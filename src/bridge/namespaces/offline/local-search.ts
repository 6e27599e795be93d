import type { StagingId } from '@shared/ids'
import type { IpcResult } from '@shared/results'
import type { Seconds } from '@shared/time/durations'
import { request } from '../../operations'

export interface LocalSearchHit {
  clientStagingId: StagingId
  /** Of a recording whose text is in the account by now. */
  transcriptId: string | null
  title: string | null
  createdAt: number
  durationSeconds: Seconds | null
  /** The words around the match. Null when only the title has it. */
  excerpt: string | null
  /** When they were said, if that is known. */
  atSeconds: Seconds | null
}

export interface LocalSearchHits {
  /** The newest, at most as many as were asked for. */
  hits: LocalSearchHit[]
  total: number
  /** Some recordings were still being read. Another search may find more. */
  isBehind?: boolean
}

/** The part of `offline.queue` that finds recordings of this computer by what was said in them. */
export const localSearch = {
  searchLocal: request<(query: string, limit?: number) => IpcResult<LocalSearchHits>>('offline:queue:search-local'),
}
