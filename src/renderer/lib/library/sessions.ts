import { desktop } from '@renderer/lib/desktop'
import { queryKeys } from '@renderer/lib/query-keys'
import { useSeededQuery } from '@renderer/lib/session/use-seeded-query'
import type { WorkSession } from '@shared/cloud/sessions'
import { STARTUP_SEED_LIMIT } from './queries'
import { listSessions } from './session-requests'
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
