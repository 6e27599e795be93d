import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import { channelToOtherWindows } from '@renderer/lib/session/other-windows'
import type { Unsubscribe } from '@shared/events'
import type { QueryKey } from '@tanstack/react-query'

/** What lists recordings or counts them: to be read again when some have gone or come back. */
export const RECORDING_LISTS: readonly QueryKey[] = [
  queryKeys.transcripts,
  queryKeys.allSessions,
  queryKeys.localTrash,
  queryKeys.collections,
  queryKeys.stats,
]

const otherWindows = channelToOtherWindows<readonly QueryKey[]>('quorvel-changed-lists')

/** After a change in the account, of which the main process hears nothing: every window reads again what shows it. */
export function refreshEverywhere(keys: readonly QueryKey[]): void {
  refreshHere(keys)
  otherWindows.broadcast(keys)
}

/** Reads also the list that no page shows now: this computer keeps it for a start without a connection. */
export function refreshAfterRestore(): void {
  refreshEverywhere(RECORDING_LISTS)
  void queryClient.refetchQueries({ queryKey: queryKeys.transcripts, type: 'inactive' })
}

export function followRefreshes(): Unsubscribe {
  return otherWindows.listen(refreshHere)
}

function refreshHere(keys: readonly QueryKey[]): void {
  for (const queryKey of keys) void queryClient.invalidateQueries({ queryKey })
}
