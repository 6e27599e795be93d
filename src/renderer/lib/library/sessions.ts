import { desktop } from '@renderer/lib/desktop'
import { queryKeys } from '@renderer/lib/query-keys'
import { useSeededQuery } from '@renderer/lib/session/use-seeded-query'
import type { WorkSession } from '@shared/cloud/sessions'
import { useQuery } from '@tanstack/react-query'
import { STARTUP_SEED_LIMIT } from './queries'
import { listSessions, listTrashedSessions } from './session-requests'
import { writeThrough } from './write-through'

/** Every recording in the cloud from its first byte on, also those that have no transcript yet. */
export function useSessions() {
  return useSeededQuery<WorkSession[]>({
    queryKey: queryKeys.sessions,
    queryFn: async () => (await listSessions()).sessions,
    cacheRead: () => desktop.cache.getSessions(STARTUP_SEED_LIMIT) as Promise<WorkSession[]>,
    cacheWrite: (sessions) => writeThrough('sessions', desktop.cache.setSessions(sessions)),
    isEmpty: (sessions) => sessions.length === 0,
  })
}

/** Whether a recording of the account waits in its trash. Without an id, it reads nothing. */
export function useIsInTrash(transcriptId: string | null): boolean {
  const trash = useQuery({
    queryKey: queryKeys.trashedSessions,
    queryFn: listTrashedSessions,
    enabled: transcriptId !== null,
  })
  // One that was deleted before it had a transcript is there without an id.
  return (
    transcriptId !== null && Boolean(trash.data?.sessions.some((trashed) => trashed.transcript_id === transcriptId))
  )
}
