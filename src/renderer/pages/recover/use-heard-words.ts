import { desktop } from '@renderer/lib/desktop'
import type { Recoverable } from '@renderer/meeting/recovery/recoverables'
import type { SavedTurn } from '@renderer/meeting/save/input'
import { readTurns } from '@renderer/meeting/save/row-input'
import { useQuery } from '@tanstack/react-query'
import { buildTranscriptSnippet, countDistinctSpeakers } from './row-texts'

/** What this computer kept of the live transcript. The cloud is not asked, so that it learns nothing of a local one. */
export function useHeardWords(row: Recoverable): { snippet: string | null; speakerCount: number } {
  const { data } = useQuery({
    queryKey: ['recoverable-words', row.rowKey],
    queryFn: async () => {
      const turns = await readHeardTurns(row)
      return { snippet: buildTranscriptSnippet(turns), speakerCount: countDistinctSpeakers(turns) }
    },
    staleTime: Number.POSITIVE_INFINITY,
    retry: false,
  })
  return data ?? { snippet: null, speakerCount: 0 }
}

async function readHeardTurns(row: Recoverable): Promise<Pick<SavedTurn, 'text' | 'speaker'>[]> {
  const saved = row.kind === 'sqlite-queue' ? readTurns(row.save.transcript_json) : []
  if (saved.length > 0) return saved
  const turns = readTurns(await desktop.transcript.loadTurns(row.meetingSessionId))
  return turns.length === 0 && row.kind === 'indexeddb' ? row.backup.segments : turns
}
