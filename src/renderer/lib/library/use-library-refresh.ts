import { desktop } from '@renderer/lib/desktop'
import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import { useSyncQueueStore } from '@renderer/lib/sync/queue-store'
import { useSubscription } from '@renderer/lib/use-subscription'
import { copiesOf } from '@shared/recordings/copies'
import { delay } from '@shared/time/delay'
import { SECOND } from '@shared/time/durations'
import { throttle } from '@shared/time/throttle'
import type { QueryKey } from '@tanstack/react-query'
import { useEffect } from 'react'
import { followDeletions } from './delete'
import { followRefreshes } from './refresh-everywhere'

/** Reads the list and the open recording again when one is made or changed here, moves to the cloud, or is changed in another window. */
export function useLibraryRefresh(): void {
  useEffect(followDeletions, [])
  useEffect(followRefreshes, [])
  useSubscription(desktop.offline.hub.onJobUpdate, ({ type }) => type === 'completed' && refreshLibrary())
  useSubscription(desktop.offline.queue.onRecordingsChanged, refreshRecordings)
  useSubscription(desktop.offline.queue.onTranscriptChanged, (stagingId) =>
    refreshDetails((id) => copiesOf({ id }).onlyHere === stagingId),
  )
  useEffect(
    () =>
      useSyncQueueStore.subscribe((queue, before) => {
        const hasMoved = queue.activeCount !== before.activeCount || queue.failedCount !== before.failedCount
        if (hasMoved || queue.status !== before.status) refreshLibrary()
      }),
    [],
  )
}

/** A run that sends a thousand recordings to the cloud changes the list many times a second. */
const REFRESH_INTERVAL_MS = SECOND
/** Reads that overlap only slow each other down. But a cloud that does not answer must not hide what is new here. */
const LONGEST_READ_MS = 15 * SECOND

let runsOfChanges = 0

/** For a run that changes many recordings: the list is read at its end, which takes longer than one of the changes. */
export async function refreshOnceAfter<Result>(run: () => Promise<Result>): Promise<Result> {
  runsOfChanges++
  try {
    return await run()
  } finally {
    runsOfChanges--
    refreshRecordings()
  }
}

function refreshRecordings(): void {
  refreshList()
  refreshOpenRecording()
}

function refreshLibrary(): void {
  refreshList()
  refreshCounts()
}

/** A new title can have filed a recording. */
const refreshList = throttle(() => readAgain(queryKeys.transcripts, queryKeys.localMembers), REFRESH_INTERVAL_MS)

const refreshOpenRecording = throttle(() => {
  if (runsOfChanges === 0) refreshDetails((id) => copiesOf({ id }).onlyHere !== null)
  // One that has gone to the cloud is found under another id.
  return readAgain(queryKeys.transcriptResolutions)
}, REFRESH_INTERVAL_MS)

/** What has reached the account is filed there once the collections are read again. */
const refreshCounts = throttle(() => readAgain(queryKeys.collections, queryKeys.userStats), REFRESH_INTERVAL_MS)

async function readAgain(...keys: QueryKey[]): Promise<void> {
  if (runsOfChanges > 0) return
  const reads = keys.map((queryKey) => queryClient.invalidateQueries({ queryKey }))
  await Promise.race([Promise.all(reads), delay(LONGEST_READ_MS)])
}

/** With its spellings, and the address of the sound, which is another one after a trim. */
function refreshDetails(isChanged: (id: string) => boolean): void {
  void queryClient.invalidateQueries({ queryKey: queryKeys.allLocalMedia })
  for (const queryKey of [queryKeys.transcriptDetails, queryKeys.allSpellings]) {
    void queryClient.invalidateQueries({
      queryKey,
      predicate: ({ queryKey: [, id] }) => typeof id === 'string' && isChanged(id),
    })
  }
}
