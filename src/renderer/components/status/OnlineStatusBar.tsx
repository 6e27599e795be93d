import { cn } from '@renderer/components/ui/cn'
import { useNetworkState } from '@renderer/lib/cloud/use-network-state'
import { desktop } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { queryKeys } from '@renderer/lib/query-keys'
import { useSyncQueueStore } from '@renderer/lib/sync/queue-store'
import { useSubscription } from '@renderer/lib/use-subscription'
import { SECOND } from '@shared/time/durations'
import { notifyManager, useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect, useRef, useSyncExternalStore } from 'react'
import { StatusDot } from './StatusDot'
import { statusWords } from './words'

/** As often as the sync itself asks whether the cloud service is there. */
const POLL_MS = 30 * SECOND

export function OnlineStatusBar({ className }: { className?: string }) {
  const { t } = useT(statusWords)
  const { data: sync, refetch } = useQuery({
    queryKey: ['offline-sync-state'],
    queryFn: () => desktop.offline.sync.getState(),
    refetchInterval: POLL_MS,
    staleTime: 0,
    retry: false,
  })
  useSubscription(useSyncQueueStore.subscribe, () => void refetch())
  useReadAgainOnReturn(sync?.online)
  const libraryFailed = useLibraryFailed()
  const { isOnline: hasNetwork } = useNetworkState()
  // Other lines then say that the cloud did not answer or that there is no network; "Online" would contradict them.
  if (!sync || (sync.online && (libraryFailed || !hasNetwork))) return null

  const offlineTone = sync.pendingCount > 0 ? 'warn' : 'quiet'
  return (
    <div
      role="status"
      data-online-status
      className={cn('flex shrink-0 items-center gap-2 text-note text-tx3', className)}
    >
      <StatusDot tone={sync.online ? 'ok' : offlineTone} className="size-1.5" />
      {t(sync.online ? 'onlineStatusOnline' : 'onlineStatusOffline', { count: sync.pendingCount })}
    </div>
  )
}

/** What could not be read while the cloud service was away. The cache itself only hears of the network's return. */
function useReadAgainOnReturn(isOnline: boolean | undefined): void {
  const client = useQueryClient()
  const wasAway = useRef(false)
  useEffect(() => {
    if (isOnline === false) wasAway.current = true
    if (!isOnline || !wasAway.current) return
    wasAway.current = false
    void client.refetchQueries({ type: 'active', predicate: ({ state }) => state.status === 'error' })
  }, [isOnline, client])
}

function useLibraryFailed(): boolean {
  const client = useQueryClient()
  return useSyncExternalStore(
    (onChange) => client.getQueryCache().subscribe(notifyManager.batchCalls(onChange)),
    () => client.getQueryState(queryKeys.transcripts)?.status === 'error',
  )
}
