import { request } from '../../operations'

/** `snippet` is plain text in which `<mark>` and `</mark>` stand around the hits. It is never HTML. */
export interface TranscriptSearchHit {
  transcript_id: string
  title: string
  snippet: string
  rank: number
}

export const offlineFts = {
  searchTranscripts: request<(query: string, limit?: number) => TranscriptSearchHit[]>(
    'offline:fts:search-transcripts',
  ),
}
